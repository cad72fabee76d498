import { setMaxListeners } from 'node:events'
import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { ToolState } from '@pelmoria/contract'
import {
  codexLaunch,
  type Environment,
  findOnPath,
  type Launch,
  toolCommand,
  withoutAppSecrets,
} from '../agents'
import { Stopped } from '../core'
import { type RunOptions, type RunResult, runStoppable } from '../process'
import { HARNESS_COPY } from './texts'

const INSTALL_MS = 10 * 60_000

/** The version that a program names in its output, or null. */
export const versionIn = (output: string): string | null => /\d+\.\d+\.\d+[\w.-]*/.exec(output)?.[0] ?? null

/** The output's last line that is not empty. */
export const lastLine = (output: string): string => output.trim().split('\n').at(-1)?.trim() ?? ''

/**
 * The program's file, or its bare name for the system to find. Never the bare name where it runs in a project's folder:
 * Windows looks there first, and would run whatever the project has brought along under that name.
 */
const fileOf = (program: string, cwd?: string): string | null => {
  const command = path.isAbsolute(program) ? program : toolCommand(program)
  return cwd === undefined || path.isAbsolute(command) ? command : findOnPath(program)
}

/**
 * Codex as npm installs it on Windows: its command is a script that only a shell could run, so what that stands for is
 * run instead.
 */
const behindCommandScript = (program: string): Launch | null => {
  if (process.platform !== 'win32' || program !== 'codex' || path.isAbsolute(toolCommand(program)))
    return null
  const launch = codexLaunch()
  return typeof launch === 'string' ? null : launch
}

export type Runner = (program: string, args: readonly string[], options: RunOptions) => Promise<RunResult>

/**
 * The outside programs that are kept on this PC or asked for something. `stop` ends all that run; whoever waits for one
 * then fails with `Stopped` and so changes nothing any more.
 */
export class Programs {
  private starts: Promise<void> = Promise.resolve()

  constructor(
    private readonly runner: Runner = runStoppable,
    private readonly stopping = new AbortController(),
    private readonly installing = new Map<string, Promise<RunResult>>(),
  ) {
    setMaxListeners(0, this.stopped) // One for each program that runs: git alone looks at all projects at once.
  }

  /** Programs that run through another runner, but share the stop and the running installs of these. */
  withRunner(runner: Runner = this.runner): Programs {
    return new Programs(runner, this.stopping, this.installing)
  }

  get stopped(): AbortSignal {
    return this.stopping.signal
  }

  /** Runs a program, given by its path or its name. One that cannot start answers with the reason as error output. */
  async run(
    program: string,
    args: readonly string[],
    { env, ...options }: { cwd?: string; env?: Environment; timeout?: number } = {},
  ): Promise<RunResult> {
    // Each start holds the engine up for some milliseconds, and a list of the projects asks git for all of them at once.
    this.starts = this.starts.then(() => nextTurn())
    await this.starts
    this.stopped.throwIfAborted()
    const launch = behindCommandScript(program)
    const file = launch?.command ?? fileOf(program, options.cwd)
    if (file === null) return { code: null, stdout: '', stderr: `${program} is not installed` }
    const result = await this.runner(file, [...(launch?.args ?? []), ...args], {
      ...options,
      env: withoutAppSecrets({ ...process.env, ...launch?.env, ...env }),
      signal: this.stopped,
      graceMs: 0, // Nobody waits for them when the engine stops.
    })
    this.stopped.throwIfAborted()
    return result
  }

  /** Whether a program answers, and with which version. */
  async tool(
    program: string,
    args: readonly string[] = ['--version'],
    env?: Environment,
  ): Promise<ToolState> {
    const { code, stdout, stderr } = await this.run(program, args, { env })
    if (code !== 0) return { installed: false, version: null }
    return { installed: true, version: versionIn(stdout) ?? versionIn(stderr) }
  }

  /** Runs an installer or updater, which has ten minutes. */
  install = async (program: string, args: readonly string[], env?: Environment): Promise<RunResult> => {
    const result = await this.run(program, args, { env, timeout: INSTALL_MS })
    const late = result.timedOut ? `\n${HARNESS_COPY.installTimedOut}` : ''
    return { ...result, stderr: result.stderr + late }
  }

  /** Lets one install or update of a tool run at a time; who comes while it runs shares its result. */
  installOnce(tool: string, start: () => Promise<RunResult>): Promise<RunResult> {
    const current = this.installing.get(tool)
    if (current) return current
    const run = start().finally(() => this.installing.delete(tool))
    this.installing.set(tool, run)
    return run
  }

  stop(): void {
    this.stopping.abort(new Stopped())
  }
}
