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
 * The program's file, or its bare name for the system to find. Never the bare name when it runs in a project's folder:
 * Windows searches that folder first, and would run a program of that name in the project.
 */
const fileOf = (program: string, cwd?: string): string | null => {
  const command = path.isAbsolute(program) ? program : toolCommand(program)
  return cwd === undefined || path.isAbsolute(command) ? command : findOnPath(program)
}

/**
 * On Windows, npm installs Codex as a command script, which only a shell can run. Returns the program that the script
 * starts.
 */
const behindCommandScript = (program: string): Launch | null => {
  if (process.platform !== 'win32' || program !== 'codex' || path.isAbsolute(toolCommand(program)))
    return null
  const launch = codexLaunch()
  return typeof launch === 'string' ? null : launch
}

export type Runner = (program: string, args: readonly string[], options: RunOptions) => Promise<RunResult>

/**
 * Runs outside programs. `stop` ends all that are running; their callers get the error `Stopped`, so that they change
 * nothing afterwards.
 */
export class Programs {
  private startQueue: Promise<void> = Promise.resolve()

  constructor(
    private readonly runner: Runner = runStoppable,
    private readonly stopping = new AbortController(),
    private readonly installing = new Map<string, Promise<RunResult>>(),
  ) {
    setMaxListeners(0, this.stopped) // One listener for each running program: git alone runs for all projects at once.
  }

  /** A copy with another runner. Both share the abort signal and the running installs. */
  withRunner(runner: Runner = this.runner): Programs {
    return new Programs(runner, this.stopping, this.installing)
  }

  get stopped(): AbortSignal {
    return this.stopping.signal
  }

  /** Runs a program, given by its path or name. If it cannot start, the reason is returned as its error output. */
  async run(
    program: string,
    args: readonly string[],
    { env, ...options }: { cwd?: string; env?: Environment; timeout?: number } = {},
  ): Promise<RunResult> {
    // Start only one program per turn of the event loop. Each start blocks the engine for some milliseconds, and a list
    // of the projects starts git for all of them at once.
    this.startQueue = this.startQueue.then(() => nextTurn())
    await this.startQueue
    this.stopped.throwIfAborted()
    const launch = behindCommandScript(program)
    const file = launch?.command ?? fileOf(program, options.cwd)
    if (file === null) return { code: null, stdout: '', stderr: `${program} is not installed` }
    const result = await this.runner(file, [...(launch?.args ?? []), ...args], {
      ...options,
      env: withoutAppSecrets({ ...process.env, ...launch?.env, ...env }),
      signal: this.stopped,
      graceMs: 0, // On a stop, kill at once instead of waiting for a clean exit.
    })
    this.stopped.throwIfAborted()
    return result
  }

  /** Whether a program runs, and its version. */
  async tool(
    program: string,
    args: readonly string[] = ['--version'],
    env?: Environment,
  ): Promise<ToolState> {
    const { code, stdout, stderr } = await this.run(program, args, { env })
    if (code !== 0) return { installed: false, version: null }
    return { installed: true, version: versionIn(stdout) ?? versionIn(stderr) }
  }

  /** Runs an installer or updater, with a time limit of ten minutes. */
  install = async (program: string, args: readonly string[], env?: Environment): Promise<RunResult> => {
    const result = await this.run(program, args, { env, timeout: INSTALL_MS })
    const late = result.timedOut ? `\n${HARNESS_COPY.installTimedOut}` : ''
    return { ...result, stderr: result.stderr + late }
  }

  /** Runs one install or update per tool at a time. Concurrent callers share its result. */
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
