import { realpathSync, statSync } from 'node:fs'
import path from 'node:path'

/** The real path of the folder in which a run starts; null if it does not exist. */
export const runFolder = (cwd: string | undefined, base: string): string | null => {
  try {
    const folder = realpathSync(path.resolve(base, cwd ?? '.'))
    return statSync(folder).isDirectory() ? folder : null
  } catch {
    return null
  }
}
