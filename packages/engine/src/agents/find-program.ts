import { statSync } from 'node:fs'
import type { Launch, LaunchOutcome } from './launch'
import { type Environment, pathRules, searchFolders } from './search-path'

/** What Windows runs when the person has not changed it. */
const WINDOWS_PROGRAMS = '.COM;.EXE;.BAT;.CMD'

export const isFile = (path: string): boolean => {
  try {
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** A command script of Windows, as npm makes it for each program. */
const isShim = (path: string): boolean => /\.(cmd|bat)$/i.test(path)

const extensions = (name: string, environment: Environment, platform: NodeJS.Platform): string[] => {
  if (platform !== 'win32' || /\.[^./\\]+$/.test(name)) return ['']
  const key = Object.keys(environment).find((one) => one.toUpperCase() === 'PATHEXT') ?? ''
  return (environment[key] || WINDOWS_PROGRAMS).toLowerCase().split(';').filter(Boolean)
}

/** The file that a shell would run for this name, shims included, or null. */
export const findInPath = (
  name: string,
  environment: Environment = process.env,
  platform: NodeJS.Platform = process.platform,
  exists: (path: string) => boolean = isFile,
): string | null =>
  searchFolders(environment, platform)
    .flatMap((folder) =>
      extensions(name, environment, platform).map((extension) =>
        pathRules(platform).join(folder, name + extension),
      ),
    )
    .find(exists) ?? null

export interface ScriptRunner {
  platform: NodeJS.Platform
  exists(path: string): boolean
  /** The program that runs scripts, or null. */
  nodePath(): string | null
}

/**
 * How a found program is started. A shim cannot be run without a shell, so what it stands for is run instead: the native
 * program, where there is one, else the package's script below "node_modules".
 */
export const launchOf = (
  { platform, exists, nodePath }: ScriptRunner,
  found: string,
  scriptParts: readonly string[],
  native?: (shim: string) => Launch | null,
): LaunchOutcome => {
  if (!isShim(found)) return { command: found, args: [] }
  const launch = native?.(found)
  if (launch) return launch
  const { dirname, join } = pathRules(platform)
  const script = join(dirname(found), 'node_modules', ...scriptParts)
  if (!exists(script)) return 'not-installed'
  const command = nodePath()
  return command ? { command, args: [script] } : 'no-node'
}
