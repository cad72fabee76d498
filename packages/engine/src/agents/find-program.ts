import { statSync } from 'node:fs'
import type { Launch, LaunchOutcome } from './launch'
import { type Environment, pathRules, searchFolders } from './search-path'

/** Default of the Windows variable PATHEXT. */
const WINDOWS_PROGRAMS = '.COM;.EXE;.BAT;.CMD'

export const isFile = (path: string): boolean => {
  try {
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** Whether the file is a Windows command script, such as npm creates for each program. */
const isShim = (path: string): boolean => /\.(cmd|bat)$/i.test(path)

const extensions = (name: string, environment: Environment, platform: NodeJS.Platform): string[] => {
  if (platform !== 'win32' || /\.[^./\\]+$/.test(name)) return ['']
  const key = Object.keys(environment).find((one) => one.toUpperCase() === 'PATHEXT') ?? ''
  return (environment[key] || WINDOWS_PROGRAMS).toLowerCase().split(';').filter(Boolean)
}

/** The file that a shell would run for this name, command scripts included, or null. */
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
  /** The path of a Node.js program that can run scripts, or null. */
  nodePath(): string | null
}

/**
 * How to start a program that was found. A command script needs a shell, so its target is started directly: the native
 * program if there is one, otherwise the package's script in "node_modules".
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
