import { existsSync } from 'node:fs'
import { posix, win32 } from 'node:path'

export type Environment = Record<string, string | undefined>

/** The path functions of this platform; tests may choose another one. */
export const pathRules = (platform: NodeJS.Platform) => (platform === 'win32' ? win32 : posix)

const isPath = (name: string): boolean => name.toUpperCase() === 'PATH'

const pathKey = (environment: Environment): string =>
  'PATH' in environment ? 'PATH' : (Object.keys(environment).find(isPath) ?? 'PATH')

/**
 * The folders of PATH. On Windows, entries with spaces may be quoted. Relative entries such as "./node_modules/.bin"
 * are left out: they would run programs from the project in which an agent works.
 */
export const searchFolders = (environment: Environment, platform: NodeJS.Platform): string[] =>
  (environment[pathKey(environment)] ?? '')
    .split(pathRules(platform).delimiter)
    .map((entry) => entry.trim().replace(/^"(.*)"$/, '$1'))
    .filter(pathRules(platform).isAbsolute)

/** The file name of a program. */
export const programFile = (name: string, platform: NodeJS.Platform): string =>
  platform === 'win32' ? `${name}.exe` : name

/** The first existing file with this program's name on PATH, or null. */
export const findOnPath = (
  name: string,
  environment: Environment = process.env,
  platform: NodeJS.Platform = process.platform,
  exists: (path: string) => boolean = existsSync,
): string | null =>
  searchFolders(environment, platform)
    .map((folder) => pathRules(platform).join(folder, programFile(name, platform)))
    .find(exists) ?? null

/** Puts folders at the start of PATH. The result has only one such variable, whatever its letter case was. */
export const prependPath = (
  environment: Environment,
  folders: readonly string[],
  separator: string,
): Environment => {
  const key = pathKey(environment)
  const others = Object.entries(environment).filter(([name]) => !isPath(name))
  const path = [...folders, environment[key]].filter(Boolean).join(separator)
  return { ...Object.fromEntries(others), [key]: path }
}
