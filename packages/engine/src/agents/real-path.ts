import { realpathSync } from 'node:fs'

/** Resolves symbolic links. Returns the path itself if it does not exist. */
export const realPath = (path: string): string => {
  try {
    return realpathSync(path)
  } catch {
    return path
  }
}
