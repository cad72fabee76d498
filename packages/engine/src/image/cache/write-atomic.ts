import { randomBytes } from 'node:crypto'
import { open, rm, writeFile } from 'node:fs/promises'
import { renameWithRetrySync } from '../../core'

/** Writes a file atomically: readers see the old content or the new one. */
export const writeAtomic = async (
  file: string,
  data: Uint8Array | string | AsyncIterable<Uint8Array>,
): Promise<void> => {
  const fresh = `${file}.${randomBytes(4).toString('hex')}.tmp`
  try {
    const handle = await open(fresh, 'wx')
    try {
      await writeFile(handle, data)
      await handle.sync()
    } finally {
      await handle.close()
    }
    renameWithRetrySync(fresh, file)
  } catch (error) {
    await rm(fresh, { force: true })
    throw error
  }
}
