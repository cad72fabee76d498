// Creates a private Python environment with uv, in a folder of the application.
import { existsSync } from 'node:fs'
import path from 'node:path'
import { toolCommand } from '../agents'
import { readIfPresent } from '../core'
import { runProcess } from '../process'
import type { InstallStep } from './step-run'

/** The uv command; null when it does not run. */
export const defaultUv = async (): Promise<string | null> => {
  const uv = toolCommand('uv')
  const answer = await runProcess(uv, ['--version']).catch(() => null)
  return answer?.code === 0 ? uv : null
}

const joinFor = (platform: NodeJS.Platform) => (platform === 'win32' ? path.win32 : path.posix).join

export const envPython = (root: string, platform = process.platform): string =>
  joinFor(platform)(root, 'env', ...(platform === 'win32' ? ['Scripts', 'python.exe'] : ['bin', 'python']))

/**
 * The path of the environment's Python. Null when there is none, or when the folder of the Python that it is based on
 * is missing, as on a new PC.
 */
export const installedPython = (root: string): string | null => {
  const python = envPython(root)
  const settings = readIfPresent(path.join(root, 'env', 'pyvenv.cfg'))?.toString() ?? ''
  const base = /^home *= *(.*\S)/m.exec(settings)?.[1]
  return existsSync(python) && (!base || existsSync(base)) ? python : null
}

/** The steps that create the environment in `root`. Interpreters and cache are stored there too. */
export const uvSteps = (uv: string, root: string, platform = process.platform) => {
  const join = joinFor(platform)
  const env = {
    UV_PYTHON_INSTALL_DIR: join(root, 'python'),
    UV_CACHE_DIR: join(root, 'cache'),
    UV_PYTHON_DOWNLOADS: 'automatic',
  }
  const python = envPython(root, platform)
  return {
    venv: (version: string): InstallStep => ({
      label: 'Python 준비',
      cmd: uv,
      args: ['venv', '--no-config', '--managed-python', '--python', version, '--clear', join(root, 'env')],
      env,
    }),
    /** `variantArgs` are uv arguments that choose a variant of the packages. */
    install: (
      label: string,
      packages: readonly string[],
      variantArgs: readonly string[] = [],
    ): InstallStep => ({
      label,
      cmd: uv,
      args: ['pip', 'install', '--no-config', '--python', python, ...variantArgs, ...packages],
      env,
    }),
  }
}

/** The JSON that a script prints once its libraries have loaded; null for any other line. */
export const readyLine = (line: string): Record<string, unknown> | null => {
  try {
    const answer = line.startsWith('{') ? JSON.parse(line) : null
    return answer?.type === 'ready' ? answer : null
  } catch {
    return null // A library's own output.
  }
}
