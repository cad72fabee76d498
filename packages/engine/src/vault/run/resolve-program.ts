import { accessSync, constants, statSync } from 'node:fs'
import path from 'node:path'

/** Windows can start these files only through a shell. */
const BATCH_FILE = /\.(?:cmd|bat)$/i

/**
 * The file to start for a program's name. Links are not resolved. A bare name is searched only in the absolute folders
 * of PATH, so a file in the run's folder cannot replace a known program.
 */
export const resolveProgram = (
  name: string,
  folder: string,
  environment: NodeJS.ProcessEnv = process.env,
  platform: NodeJS.Platform = process.platform,
): string | null => {
  const windows = platform === 'win32'
  const hasFolder = name.includes('/') || (windows && name.includes('\\'))
  const candidates = hasFolder
    ? [path.isAbsolute(name) ? name : path.resolve(folder, name)]
    : pathCandidates(name, environment, windows)
  return candidates.find((file) => canStart(file, windows)) ?? null
}

const pathCandidates = (name: string, environment: NodeJS.ProcessEnv, windows: boolean): string[] => {
  const folders = (environment.PATH ?? environment.Path ?? '').split(windows ? ';' : ':')
  const extensions = windows
    ? (environment.PATHEXT ?? '.COM;.EXE;.BAT;.CMD').split(';').filter(Boolean)
    : ['']
  return folders
    .filter((folder) => path.isAbsolute(folder))
    .flatMap((folder) => extensions.map((extension) => path.join(folder, name + extension)))
}

const canStart = (file: string, windows: boolean): boolean => {
  if (windows && BATCH_FILE.test(file)) return false
  try {
    if (!windows) accessSync(file, constants.X_OK)
    return statSync(file).isFile()
  } catch {
    return false
  }
}
