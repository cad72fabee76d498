import { open } from 'node:fs/promises'
import type { MediaValue } from '../flow/flow-value'
import { hashFile } from './hash-file'
import { kindOf, SNIFF_BYTES, sniffMedia } from './media-types'

/** A file as a graph passes it on; null when it holds no known media. */
export const mediaValue = async (path: string): Promise<MediaValue | null> => {
  const mediaType = sniffMedia(await firstBytes(path))
  return mediaType && { type: kindOf(mediaType), path, mediaType, hash: await hashFile(path) }
}

const firstBytes = async (path: string): Promise<Uint8Array> => {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(SNIFF_BYTES))
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}
