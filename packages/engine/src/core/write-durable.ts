import { randomBytes } from 'node:crypto'
import {
  closeSync,
  existsSync,
  fchmodSync,
  fsyncSync,
  openSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { rename } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'

const RENAME_RETRY_CODES: readonly unknown[] = ['EPERM', 'EACCES', 'EBUSY']
const RETRY_MS = [20, 40, 60, 80, 100]
/** How long a virus scanner may take over the files of a new folder. */
const SCAN_MS = 30_000

/** Writes a file all at once: after a crash or a power cut it is the old one or the new one. */
export const writeFileDurableSync = (file: string, content: string | Uint8Array, mode?: number): void => {
  const fresh = `${file}.${process.pid}.${Date.now()}.${randomBytes(4).toString('hex')}.tmp`
  const handle = openSync(fresh, 'wx', mode)
  try {
    try {
      if (mode !== undefined) fchmodSync(handle, mode) // whatever rights the process takes from new files
      writeFileSync(handle, content)
      fsyncSync(handle)
    } finally {
      closeSync(handle)
    }
    renameWithRetrySync(fresh, file)
  } catch (error) {
    rmSync(fresh, { force: true })
    throw error
  }
  bestEffortFsyncDirectorySync(path.dirname(file))
}

/** A durable write of a file that only its owner can read. */
export const writePrivateFile = (file: string, content: string | Uint8Array): void =>
  writeFileDurableSync(file, content, 0o600)

/**
 * On Windows a virus scanner or an indexer may hold either file for a moment. False when `isWanted`, which is asked right
 * before each attempt, no longer holds.
 */
export const renameWithRetrySync = (
  from: string,
  to: string,
  isWanted = () => true,
  [wait, ...later] = RETRY_MS,
): boolean => {
  if (!isWanted()) return false
  try {
    renameSync(from, to)
    return true
  } catch (error) {
    if (wait === undefined || !isLocked(error)) throw error
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, wait)
    return renameWithRetrySync(from, to, isWanted, later)
  }
}

const isLocked = (error: unknown): boolean =>
  process.platform === 'win32' && RENAME_RETRY_CODES.includes((error as NodeJS.ErrnoException).code)

/** Gives a new folder its name. Windows refuses that as long as anybody holds one of the files in it. */
export const renameFolder = async (from: string, to: string): Promise<void> => {
  for (const limit = Date.now() + SCAN_MS; ; await pause(200)) {
    try {
      return await rename(from, to)
    } catch (error) {
      if (!isLocked(error) || Date.now() > limit || existsSync(to)) throw error
    }
  }
}

const bestEffortFsyncDirectorySync = (folder: string): void => {
  try {
    const handle = openSync(folder, 'r')
    try {
      fsyncSync(handle)
    } finally {
      closeSync(handle)
    }
  } catch {
    // Windows and some file systems cannot flush a folder; the file is in place all the same.
  }
}
