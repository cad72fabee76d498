import { constants } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { MEDIA_COPY } from './texts'

interface Refusals {
  missing: string
  tooBig: string
}

/** Opens a regular file of at most `max` bytes for reading. Does not follow links or wait for a pipe. */
export const openFile = async (
  file: string,
  max: number,
  refusals: Refusals,
): Promise<{ handle: FileHandle; size: number; mtimeMs: number }> => {
  const flags = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0)
  const handle = await open(file, flags).catch(() => {
    throw new Error(refusals.missing)
  })
  try {
    const status = await handle.stat()
    if (!status.isFile()) throw new Error(MEDIA_COPY.notFile)
    if (status.size > max) throw new Error(refusals.tooBig)
    return { handle, size: status.size, mtimeMs: status.mtimeMs }
  } catch (error) {
    await handle.close()
    throw error
  }
}
