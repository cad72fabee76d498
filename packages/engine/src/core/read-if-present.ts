import { readFileSync } from 'node:fs'

/** A file's bytes; undefined only when it does not exist. Any other failure is thrown, so that nobody overwrites it. */
export const readIfPresent = (file: string): Buffer | undefined => {
  try {
    return readFileSync(file)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}
