/*
 * Hashes bytes in memory or a file on disk to lower-case hex, so that both ways give the same text
 * for the same content.
 */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'

export const sha256 = (bytes: Uint8Array): string => createHash('sha256').update(bytes).digest('hex')

/** Reads in pieces: an interpreter may have 100 MB. */
export const fileSha256 = async (file: string): Promise<string> => {
  const hash = createHash('sha256')
  for await (const piece of createReadStream(file, { highWaterMark: 512 * 1024 })) hash.update(piece)
  return hash.digest('hex')
}
