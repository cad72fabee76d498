import { realpathSync } from 'node:fs'
import { pathRules } from '../search-path'

/** Where a path leads; the path itself when nothing is there. */
export const realPath = (path: string): string => {
  try {
    return realpathSync(path)
  } catch {
    return path
  }
}

/** Whether a path is the folder or lies inside it. */
export const isWithin = (folder: string, path: string, platform = process.platform): boolean => {
  const { relative, isAbsolute, sep } = pathRules(platform)
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
