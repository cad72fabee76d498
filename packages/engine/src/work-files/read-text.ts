import { lstatSync, readdirSync, readFileSync, realpathSync } from 'node:fs'
import path from 'node:path'
import { DOCS_DIR, type WorkFile } from '@pelmoria/contract'
import { byName, entryStatus, isWithin, linkOnTheWay } from '../core'

const LIST_MAX_FILES = 30
const LIST_MAX_CHARACTERS = 4 * 1024 * 1024

/** File times come from a coarse clock: two writes this close together may get the same time. */
export const FILE_TICK_MS = 16

export const docsDir = (cwd: string): string => path.join(cwd, DOCS_DIR)

/** Whether `target` is inside `folder`, by their real paths. Throws when either is missing. */
export const liesInside = (folder: string, target: string): boolean => {
  const [outer, inner] = [realpathSync(folder), realpathSync(target)]
  return inner !== outer && isWithin(outer, inner)
}

/** Returns `dir` if it exists inside the conversation's folder and its path contains no link. */
export const ownDir = (cwd: string, dir = docsDir(cwd)): string | undefined => {
  try {
    return !linkOnTheWay(cwd, dir) && liesInside(cwd, dir) ? dir : undefined
  } catch {
    return undefined // one of the two is missing
  }
}

/**
 * Reads a file's status. If it was written just now, waits a moment first, so that any later write gets a different
 * time.
 */
const statusAfterTick = (file: string) => {
  const status = lstatSync(file)
  const left = Math.floor(status.mtimeMs) + FILE_TICK_MS - Date.now()
  if (left <= 0 || left > FILE_TICK_MS) return status
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, left)
  return lstatSync(file)
}

/**
 * Reads a regular file of at most `max` bytes. Reads the time first, so that a write in between is noticed as a
 * conflict when saving.
 */
export const readBytes = (file: string, max: number): { bytes: Buffer; updatedAt: number } | undefined => {
  try {
    const status = statusAfterTick(file)
    if (!status.isFile() || status.size > max) return undefined
    return { bytes: readFileSync(file), updatedAt: Math.floor(status.mtimeMs) }
  } catch {
    return undefined // missing or not readable
  }
}

export const readText = (dir: string, name: string, max: number): WorkFile | undefined => {
  const found = readBytes(path.join(dir, name), max)
  return found && { name, text: found.bytes.toString(), updatedAt: found.updatedAt }
}

export const namesIn = (dir: string): string[] => {
  try {
    return readdirSync(dir)
  } catch {
    return [] // an unreadable folder lists nothing
  }
}

interface Listing {
  files: WorkFile[]
  /** Names of files that are too large to be read. */
  tooBig?: string[]
}

/** The files of a project folder in natural order. If they do not fit into one answer, the oldest are left out. */
export const listTexts = (
  cwd: string,
  dir: string,
  listed: (name: string) => boolean,
  max: number,
): Listing => {
  if (!ownDir(cwd, dir)) return { files: [] }
  const newestFirst = namesIn(dir)
    .filter(listed)
    .sort(byName)
    .map((name) => ({ name, status: entryStatus(path.join(dir, name)) }))
    .sort((a, b) => (b.status?.mtimeMs ?? 0) - (a.status?.mtimeMs ?? 0))
  const tooBig = newestFirst.filter(({ status }) => status?.isFile() && status.size > max)
  const files: WorkFile[] = []
  let total = 0
  for (const { name } of newestFirst.slice(0, LIST_MAX_FILES)) {
    const file = readText(dir, name, max)
    if (!file) continue
    total += file.text.length
    if (total > LIST_MAX_CHARACTERS) break
    files.push(file)
  }
  return {
    files: files.sort((a, b) => byName(a.name, b.name)),
    ...(tooBig.length > 0 && { tooBig: tooBig.map(({ name }) => name) }),
  }
}
