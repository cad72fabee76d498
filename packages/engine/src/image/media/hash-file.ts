import { statSync } from 'node:fs'
import { fileSha256 } from '../../core'

const MOST_REMEMBERED = 200

/** Finished hashes by path, size and time, shared by all graphs: planning and running ask for the same files. */
const hashes = new Map<string, string>()

const keyOf = (file: string): string => {
  const { size, mtimeMs } = statSync(file)
  return `${file}\0${size}\0${mtimeMs}`
}

/** SHA-256 of a file that may be large and is seldom changed. */
export const hashFile = async (file: string): Promise<string> => {
  const key = keyOf(file)
  const known = hashes.get(key)
  if (known) return known
  const hash = await fileSha256(file)
  if (hashes.size > MOST_REMEMBERED) hashes.clear()
  // A file that was written meanwhile has another hash by now.
  if (keyOf(file) === key) hashes.set(key, hash)
  return hash
}
