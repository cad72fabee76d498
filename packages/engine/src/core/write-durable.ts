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
/** How long a virus scanner may hold the files of a new folder. */
const SCAN_MS = 30_000

/** Writes a file atomically: after a crash or power failure it has either the old or the new content. */
export const writeFileDurableSync = (file: string, content: string | Uint8Array, mode?: number): void => {
  const fresh = `${file}.${process.pid}.${Date.now()}.${randomBytes(4).toString('hex')}.tmp`
  const handle = openSync(fresh, 'wx', mode)
  try {
    try {
      if (mode !== undefined) fchmodSync(handle, mode) // ignores the process's umask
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

/** Durably writes a file that only its owner can read. */
export const writePrivateFile = (file: string, content: string | Uint8Array): void =>
  writeFileDurableSync(file, content, 0o600)

/**
 * Renames a file. On Windows a virus scanner or an indexer may lock one of the files for a moment, so this retries.
 * Calls `isWanted` before each attempt; returns false if that returns false.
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
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, wait) // a synchronous pause
    return renameWithRetrySync(from, to, isWanted, later)
  }
}

const isLocked = (error: unknown): boolean =>
  process.platform === 'win32' && RENAME_RETRY_CODES.includes((error as NodeJS.ErrnoException).code)

/** Renames a new folder. Windows refuses this while any program has a file in it open, so this retries. */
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
    // Windows and some file systems cannot flush a folder. The file is written all the same.
  }
}
