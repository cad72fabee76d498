import { createHash } from 'node:crypto'
import { open } from 'node:fs/promises'

/** The hash in lower-case hexadecimal. Text is hashed as UTF-8. */
export const sha256 = (value: Uint8Array | string): string => createHash('sha256').update(value).digest('hex')

/**
 * Reads the file in chunks into one buffer. The file may be a program of 100 MB, and garbage collection of that much
 * would block the engine.
 */
export const fileSha256 = async (file: string): Promise<string> => {
  const hash = createHash('sha256')
  const buffer = Buffer.alloc(512 * 1024)
  const handle = await open(file)
  try {
    for (;;) {
      const { bytesRead } = await handle.read(buffer, 0, buffer.length)
      if (bytesRead === 0) return hash.digest('hex')
      hash.update(buffer.subarray(0, bytesRead))
    }
  } finally {
    await handle.close()
  }
}
