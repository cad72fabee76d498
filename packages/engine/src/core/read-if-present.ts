import { readFileSync } from 'node:fs'

/**
 * The content of a file; undefined only if it does not exist. Throws all other errors, so that no caller treats an
 * unreadable file as missing and overwrites it.
 */
export const readIfPresent = (file: string): Buffer | undefined => {
  try {
    return readFileSync(file)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}
