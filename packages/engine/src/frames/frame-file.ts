import { isUtf8 } from 'node:buffer'
import { readdirSync } from 'node:fs'
import path from 'node:path'
import { byName } from '../core'
import { readBytes, replaceVersion } from '../work-files'

export const MAX_FRAME_BYTES = 2 * 1024 * 1024

export interface FrameFile {
  raw: string
  /**
   * Modification time in whole milliseconds. Each edit sends the time of the version that it is based on, so that a
   * conflict is noticed.
   */
  mtime: number
  /** Whether the file is not UTF-8. `raw` can still be shown, but writing it back would destroy characters. */
  lossy: boolean
}

const isFrameName = (name: string): boolean => /\.html?$/i.test(name) && !name.startsWith('.')

/** Whether the name is valid for a frame and cannot refer to another folder. */
export const isPlainFrameName = (name: string): boolean => isFrameName(name) && !/[/\\]|\.\./.test(name)

/** A folder's entries in natural order. */
export const sortedNames = (dir: string): string[] => {
  try {
    return readdirSync(dir).sort(byName)
  } catch {
    return [] // a missing or unreadable folder lists nothing
  }
}

/** The names in the folder that a frame may have, in natural order. */
export const frameNames = (dir: string): string[] => sortedNames(dir).filter(isFrameName)

/** Like `frameNames`, but without symbolic links and folders. */
export const frameFiles = (dir: string): string[] => {
  try {
    return readdirSync(dir, { withFileTypes: true })
      .flatMap((entry) => (entry.isFile() && isFrameName(entry.name) ? entry.name : []))
      .sort(byName)
  } catch {
    return [] // a missing or unreadable folder lists nothing
  }
}

/**
 * Reads a regular file directly in `dir`. Returns null if it is missing, unreadable or too large, or if no frame may
 * have this name. The caller must have checked that `dir` has no symbolic link in its path.
 */
export const readFrameFile = (dir: string, name: string, maxBytes = MAX_FRAME_BYTES): FrameFile | null => {
  if (!isPlainFrameName(name)) return null
  const found = readBytes(path.join(dir, name), maxBytes)
  return found ? { raw: found.bytes.toString(), mtime: found.updatedAt, lossy: !isUtf8(found.bytes) } : null
}

/**
 * Replaces the file atomically. If its modification time is no longer `base`, writes nothing and returns null. An
 * undefined `base` means that the file must not exist yet.
 */
export const writeFrameFile = (
  dir: string,
  name: string,
  text: string,
  base: number | undefined,
): FrameFile | null => {
  const mtime = replaceVersion(path.join(dir, name), text, base)
  return mtime === undefined ? null : { raw: text, mtime, lossy: false }
}
