/*
 * Returns the text of a file from a conversation's list of changes, after checking its path,
 * place, type and size in that order.
 */
import { lstatSync } from 'node:fs'
import { type ChangedFile, VIEWABLE_FILE } from '@pelmoria/contract'
import { liesInside, readBytes } from './read-text'
import { FILE_COPY } from './texts'

const FILE_MAX_BYTES = 1024 * 1024

const examine = (cwd: string, path: string) => {
  try {
    // `lstatSync` does not follow a link, so a link fails the `isFile` check below.
    return { status: lstatSync(path), inside: liesInside(cwd, path) }
  } catch {
    throw new Error(FILE_COPY.missing)
  }
}

/** Reads a text file that the conversation's agent wrote. `changed` lists these files; any other is refused. */
export const readChangedFile = (cwd: string, changed: readonly string[], path: string): ChangedFile => {
  if (!changed.includes(path) || !VIEWABLE_FILE.test(path)) throw new Error(FILE_COPY.notChanged)
  const { status, inside } = examine(cwd, path)
  if (!inside || !status.isFile()) throw new Error(FILE_COPY.notChanged)
  // Refuses by size before reading; the read gets the same limit, since the file may grow in
  // between.
  if (status.size > FILE_MAX_BYTES) throw new Error(FILE_COPY.tooBig)
  const found = readBytes(path, FILE_MAX_BYTES)
  if (!found) throw new Error(FILE_COPY.missing)
  return { path, text: found.bytes.toString(), updatedAt: found.updatedAt }
}
