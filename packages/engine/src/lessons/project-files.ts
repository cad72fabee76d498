// Reads and writes files of a project by their "/"-separated path. Links are not followed, since a repository can
// contain some that lead anywhere.
import { accessSync, constants, existsSync, lstatSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { linkOnTheWay, replaceFile, writeFileDurableSync } from '../core'

/** Whether no existing component of the path is a symbolic link. */
export const noLink = (dir: string, file: string): boolean => !linkOnTheWay(dir, path.join(dir, file))

/** Reads a file. Null for a link, for anything but a regular file, for one above `maxBytes`, and for every failure. */
export const readIn = (dir: string, file: string, maxBytes = Number.POSITIVE_INFINITY): string | null => {
  if (!noLink(dir, file)) return null
  try {
    const stats = lstatSync(path.join(dir, file))
    return stats.isFile() && stats.size <= maxBytes ? readFileSync(path.join(dir, file), 'utf8') : null
  } catch {
    return null
  }
}

/** Lists a folder's entries, sorted. Empty for a link and for every failure. */
export const namesIn = (dir: string, folder: string): string[] => {
  try {
    return noLink(dir, folder) ? readdirSync(path.join(dir, folder)).sort() : []
  } catch {
    return []
  }
}

/** Writes a file whole or not at all, with its folders. The caller has checked `noLink`. */
export const writeIn = (dir: string, file: string, text: string): void => {
  const target = path.join(dir, file)
  if (existsSync(target)) {
    accessSync(target, constants.W_OK) // throws for a read-only file, which a rename would replace all the same
    replaceFile(target, text)
    return
  }
  mkdirSync(path.dirname(target), { recursive: true })
  writeFileDurableSync(target, text)
}
