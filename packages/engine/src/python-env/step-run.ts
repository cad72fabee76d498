import type { ChildProcess } from 'node:child_process'
import { errorText } from '../core'
import { readLines, type Start, spawnProcess } from '../process'

export interface InstallStep {
  label: string
  cmd: string
  args: string[]
  /** Added to the environment of this step. */
  env: Record<string, string>
}

/** Never fails. The code is null when the program could not start or ended by a signal. */
export type StepRun = (
  step: InstallStep,
  options: { signal?: AbortSignal; onLine(line: string): void },
) => Promise<{ code: number | null }>

/**
 * The person's own Python settings would lead an install to another index or environment. Those by which it gets through
 * a company's network stay.
 */
const PYTHON_SETTING = /^(UV_(?!NATIVE_TLS$|SYSTEM_CERTS$)|PIP_(?!CERT$|PROXY$)|PYTHON|CONDA_|VIRTUAL_ENV$)/i

export const installEnv = (from: NodeJS.ProcessEnv, extra: Record<string, string>): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(
    Object.entries(from).filter(([name, value]) => value !== undefined && !PYTHON_SETTING.test(name)),
  ),
  ...extra,
})

export const defaultStepRun =
  (start?: Start): StepRun =>
  async ({ cmd, args, env }, { signal, onLine }) => {
    let child: ChildProcess
    try {
      const options = { env: installEnv(process.env, env), signal }
      child = spawnProcess(cmd, args, { ...options, stdio: ['ignore', 'pipe', 'pipe'] }, start)
    } catch (error) {
      onLine(errorText(error))
      return { code: null }
    }
    child.on('error', (error) => {
      if (error.name !== 'AbortError') onLine(error.message)
    })
    for (const stream of [child.stdout, child.stderr])
      if (stream) void readLines(stream, (line) => line.trim() && onLine(line.trimEnd()))
    const code = await new Promise<number | null>((resolve) => child.once('close', resolve))
    // A program that never started closes with the system's negative error number.
    return { code: code !== null && code < 0 ? null : code }
  }
