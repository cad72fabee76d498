import { existsSync, lstatSync, type Stats } from 'node:fs'
import path from 'node:path'
import { composed } from './is-within'

/** The code of a file-system error, such as "EEXIST". */
export const errCode = (error: unknown): string | undefined => (error as NodeJS.ErrnoException | null)?.code

/** The status of the entry itself, without following a link. */
export const entryStatus = (entry: string): Stats | undefined => {
  try {
    return lstatSync(entry)
  } catch {
    return undefined // missing, or in a folder that cannot be read
  }
}

export const isLink = (file: string): boolean => entryStatus(file)?.isSymbolicLink() === true

/** Whether any part of the path from `base` to `target` is a symbolic link. `base` itself is not checked. */
export const linkOnTheWay = (base: string, target: string): boolean => {
  let step = base
  for (const name of path.relative(composed(base), composed(target)).split(path.sep).filter(Boolean)) {
    step = path.join(step, name)
    if (isLink(step)) return true
  }
  return false
}

/** Returns `dir` if it exists, otherwise its parent, otherwise `cwd`. */
export const nearest = (cwd: string, dir: string): string => [dir, path.dirname(dir)].find(existsSync) ?? cwd

/** Natural order: 2.md comes before 10.md. For equal numbers, such as 01.md and 1.md, the plain text decides. */
export const byName = (a: string, b: string): number =>
  a.localeCompare(b, 'en', { numeric: true }) || Number(a > b) - Number(a < b)
