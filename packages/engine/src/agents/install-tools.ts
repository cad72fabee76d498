import type { RunResult } from '../process'

export const UV_PIN = '0.12.23'
const UV_SITE = 'https://astral.sh/uv'

export interface Command {
  program: string
  args: string[]
}

/**
 * Downloads a shell script whole before it runs. Piped straight into the shell, a download cut short would run half
 * a script, and a failed one would count as a success.
 */
const runDownloaded = (url: string): string => `script=$(curl -LsSf ${url}) && printf '%s\\n' "$script" | sh`

export const uvInstallCommand = (platform: NodeJS.Platform = process.platform): Command =>
  platform === 'win32'
    ? {
        program: 'powershell',
        args: [
          '-NoProfile',
          '-ExecutionPolicy',
          'Bypass',
          '-Command',
          `irm ${UV_SITE}/${UV_PIN}/install.ps1 | iex`,
        ],
      }
    : { program: 'sh', args: ['-c', runDownloaded(`${UV_SITE}/${UV_PIN}/install.sh`)] }

/** Lets one install or update of a tool run at a time; who comes while it runs shares its result. */
export class InstallOnce {
  private readonly running = new Map<string, Promise<RunResult>>()

  run(tool: string, start: () => Promise<RunResult>): Promise<RunResult> {
    const current = this.running.get(tool)
    if (current) return current
    const run = start().finally(() => this.running.delete(tool))
    this.running.set(tool, run)
    return run
  }
}

/** Installs a tool with uv, over an executable that is already there. */
export const uvToolInstall = async (
  run: (program: string, args: string[]) => Promise<RunResult>,
  args: string[],
): Promise<RunResult> => {
  const result = await run('uv', args)
  const exists = /Executables? already exists?:/.test(`${result.stderr}\n${result.stdout}`)
  if (result.code === 0 || !exists) return result
  return run('uv', [...args.slice(0, 2), '--force', ...args.slice(2)])
}

/** The most telling line of an installer's output. */
export const installError = (output: string): string => {
  const lines = output
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
  return (
    lines.find((line) => /^(×|error:)|failed to (build|install|download)/i.test(line)) ?? lines.at(-1) ?? ''
  )
}
