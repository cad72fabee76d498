import { realpathSync } from 'node:fs'

/** Where a path leads; the path itself when nothing is there. */
export const realPath = (path: string): string => {
  try {
    return realpathSync(path)
  } catch {
    return path
  }
}
