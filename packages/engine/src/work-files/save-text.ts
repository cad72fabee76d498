import { isUtf8 } from 'node:buffer'
import { randomBytes } from 'node:crypto'
import {
  closeSync,
  existsSync,
  fchmodSync,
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

/** Replaces the file in one step. False when it is not the `expected` version by then. */
export const replaceVersion = (file: string, text: string, expected: number | undefined): boolean => {
  // The name is random alone: with the file's own name in it, it could pass the length that the file system allows.
  const fresh = path.join(path.dirname(file), `.${randomBytes(8).toString('hex')}.tmp`)
  const handle = openSync(fresh, 'wx')
  try {
    try {
      const old = statusOf(file)
      if (old?.isFile()) fchmodSync(handle, old.mode)
      writeFileSync(handle, text)
      // Newer than the version before, and a tick old already, so that the next write of anyone gets another time.
      const seconds = (Math.max((expected ?? 0) + 1, Date.now() - FILE_TICK_MS) + 0.5) / 1000
      futimesSync(handle, seconds, seconds)
      fsyncSync(handle)
    } finally {
      closeSync(handle)
    }
    return renameWithRetrySync(fresh, file, () => versionOf(statusOf(file)) === expected)
  } finally {
    rmSync(fresh, { force: true })
  }
}

/**
 * Saves a text as `name` in `folder` (a full path inside `cwd`), unless the file exists in another version than `base`.
 * `name` is a checked one, or nothing where the check refused it.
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
  // A file in another encoding was read with replacement characters; saving that would destroy it.
  if (current ? !isUtf8(current.bytes) : statusOf(target)) throw new Error(SAVE_COPY.unreadable)

  const written = replaceVersion(target, text, current?.updatedAt)
  const file = readText(folder, name, max)
  if (!file) throw new Error(written ? copy.reread : SAVE_COPY.unreadable)
  return written ? { file } : { file, conflict: true }
}
