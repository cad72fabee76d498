import path from 'node:path'
import { entryStatus, isWithin, linkOnTheWay } from '../../core'
import { str } from './params'

/** Error texts for a path that a node may not read. */
export interface FolderFileCopy {
  noPath: string
  outside: string
  link: string
  missing: string
  notFile: string
  tooBig: string
}

/** The full path of a file that a node names. Fails unless it is a plain file in the conversation's folder. */
export const folderFile = (cwd: string, raw: unknown, maxBytes: number, copy: FolderFileCopy): string => {
  const given = str(raw)
  if (given.trim() === '') throw new Error(copy.noPath)
  const file = path.resolve(cwd, given)
  if (path.relative(cwd, file) === '' || !isWithin(cwd, file)) throw new Error(copy.outside)
  if (linkOnTheWay(cwd, file)) throw new Error(copy.link)
  const status = entryStatus(file)
  if (!status) throw new Error(copy.missing)
  if (!status.isFile()) throw new Error(copy.notFile)
  if (status.size > maxBytes) throw new Error(copy.tooBig)
  return file
}
