import { statSync } from 'node:fs'
import { fileSha256 } from '../../core'

const MAX_CACHED = 200

/**
 * Hashes by path, size and modification time. All graphs share them, because planning and running ask for the same
 * files.
 */
const hashes = new Map<string, string>()

const keyOf = (file: string): string => {
  const { size, mtimeMs } = statSync(file)
  return `${file}\0${size}\0${mtimeMs}`
}

/** SHA-256 of a file, cached until the file changes. */
export const hashFile = async (file: string): Promise<string> => {
  const key = keyOf(file)
  const known = hashes.get(key)
  if (known) return known
  const hash = await fileSha256(file)
  if (hashes.size > MAX_CACHED) hashes.clear()
  // Cache the hash only if the file did not change while it was read.
  if (keyOf(file) === key) hashes.set(key, hash)
  return hash
}
