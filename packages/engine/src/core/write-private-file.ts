import { randomBytes } from 'node:crypto'
import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'

const LOCKED: readonly unknown[] = ['EPERM', 'EACCES', 'EBUSY']
const RETRY_MS = [5, 15, 25]

/** Writes a file that only its owner can read, all at once: after a crash or a power cut it is the old one or the new one. */
export const writePrivateFile = (file: string, content: string | Uint8Array): void => {
  const fresh = `${file}.${process.pid}.${randomBytes(4).toString('hex')}.tmp`
  const handle = openSync(fresh, 'wx', 0o600)
  try {
    try {
      writeFileSync(handle, content)
      fsyncSync(handle)
    } finally {
      closeSync(handle)
    }
    rename(fresh, file)
  } catch (error) {
    rmSync(fresh, { force: true })
    throw error
  }
  flushFolder(path.dirname(file))
}

/** On Windows a virus scanner or an indexer may hold either file for a moment. */
const rename = (from: string, to: string, [wait, ...later] = RETRY_MS): void => {
  try {
    renameSync(from, to)
  } catch (error) {
    if (wait === undefined || !LOCKED.includes((error as NodeJS.ErrnoException).code)) throw error
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, wait)
    rename(from, to, later)
  }
}

const flushFolder = (folder: string): void => {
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
