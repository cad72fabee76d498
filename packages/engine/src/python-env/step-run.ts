import { readLines, type Start, startStoppable } from '../process'

export interface InstallStep {
  label: string
  cmd: string
  args: string[]
  /** Extra environment variables for this step. */
  env: Record<string, string>
}

/** Never rejects. The code is null when the program could not start or was ended by a signal. */
export type StepRun = (
  step: InstallStep,
  options: { signal?: AbortSignal; onLine(line: string): void },
) => Promise<{ code: number | null }>

/**
 * The person's own Python settings, which could redirect an install to another index or environment. Settings that are
 * needed in a company's network are not matched.
 */
const PYTHON_SETTING = /^(UV_(?!NATIVE_TLS$|SYSTEM_CERTS$)|PIP_(?!CERT$|PROXY$)|PYTHON|CONDA_|VIRTUAL_ENV$)/i

/** The environment for an installation, without the person's own Python settings. */
export const installEnv = (from: NodeJS.ProcessEnv, extra: Record<string, string>): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(
    Object.entries(from).filter(([name, value]) => value !== undefined && !PYTHON_SETTING.test(name)),
  ),
  ...extra,
})

export const defaultStepRun =
  (start?: Start): StepRun =>
  async ({ cmd, args, env }, { signal, onLine }) => {
    const { child, ended } = startStoppable(cmd, args, { env: installEnv(process.env, env), signal }, start)
    for (const stream of [child?.stdout, child?.stderr])
      if (stream) void readLines(stream, (line) => line.trim() && onLine(line.trimEnd()))
    const { code, error } = await ended
    if (error && !signal?.aborted) onLine(error.message)
    return { code }
  }
