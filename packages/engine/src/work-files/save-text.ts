import { isUtf8 } from 'node:buffer'
import { randomBytes } from 'node:crypto'
import {
  closeSync,
  existsSync,
  fchmodSync,
  fstatSync,
  fsyncSync,
  futimesSync,
  lstatSync,
  mkdirSync,
  openSync,
  rmSync,
  type Stats,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import type { Saved, WorkFile } from '@pelmoria/contract'
import { linkOnTheWay, renameWithRetrySync } from '../core'
import { FILE_TICK_MS, ownDir, readBytes, readText } from './read-text'
import { SAVE_COPY, type SaveCopy } from './texts'

const statusOf = (file: string): Stats | undefined => lstatSync(file, { throwIfNoEntry: false })
const versionOf = (status: Stats | undefined): number | undefined => status && Math.floor(status.mtimeMs)

/** Replaces the file atomically. Returns its new version, or undefined when it no longer has the version `expected`. */
export const replaceVersion = (
  file: string,
  text: string,
  expected: number | undefined,
): number | undefined => {
  // The temporary name does not contain the file's own, or it could become too long for the file system.
  const fresh = path.join(path.dirname(file), `.${randomBytes(8).toString('hex')}.tmp`)
  const handle = openSync(fresh, 'wx')
  let version: number | undefined
  try {
    try {
      const old = statusOf(file)
      if (old?.isFile()) fchmodSync(handle, old.mode)
      writeFileSync(handle, text)
      // The modification time is the version. It is later than the old one, but in the past, so that the next write by
      // anyone gets another. The half millisecond keeps rounding from changing it.
      const seconds = (Math.max((expected ?? 0) + 1, Date.now() - FILE_TICK_MS) + 0.5) / 1000
      futimesSync(handle, seconds, seconds)
      fsyncSync(handle)
      version = versionOf(fstatSync(handle))
    } finally {
      closeSync(handle)
    }
    const isReplaced = renameWithRetrySync(fresh, file, () => versionOf(statusOf(file)) === expected)
    return isReplaced ? version : undefined
  } finally {
    rmSync(fresh, { force: true })
  }
}

/**
 * Saves a text as `name` in `folder` (a full path inside `cwd`). Refuses if the file's version is no longer `base`.
 * `name` was checked by the caller; it is undefined when invalid.
 */
export const saveText = (
  cwd: string,
  folder: string,
  name: string | undefined,
  text: string,
  base: number | undefined,
  max: number,
  copy: SaveCopy,
): Saved<{ file: WorkFile }> => {
  if (!name) throw new Error(copy.badName)
  if (Buffer.byteLength(text) > max) throw new Error(copy.tooBig)
  if (!existsSync(cwd)) throw new Error(SAVE_COPY.noFolder)
  if (linkOnTheWay(cwd, folder)) throw new Error(copy.link)
  mkdirSync(folder, { recursive: true })
  if (!ownDir(cwd, folder)) throw new Error(copy.link)

  const target = path.join(folder, name)
  const current = readBytes(target, max)
  if (current && current.updatedAt !== base) {
    return { file: { name, text: current.bytes.toString(), updatedAt: current.updatedAt }, conflict: true }
  }
  // The text of a file in another encoding was read with replacement characters. Saving it would destroy the file.
  if (current ? !isUtf8(current.bytes) : statusOf(target)) throw new Error(SAVE_COPY.unreadable)

  const written = replaceVersion(target, text, current?.updatedAt)
  const file = readText(folder, name, max)
  if (!file) throw new Error(written ? copy.reread : SAVE_COPY.unreadable)
  return written ? { file } : { file, conflict: true }
}
