import { closeSync, openSync, readSync } from 'node:fs'
import { SNIFF_BYTES } from '@pelmoria/contract'
import type { MediaValue } from '../flow/flow-value'
import { hashFile } from './hash-file'
import { kindOf, sniffMedia } from './media-types'

/** A file as a value of a graph. Null when it contains no known media. */
export const mediaValue = async (path: string): Promise<MediaValue | null> => {
  const mediaType = sniffMedia(firstBytes(path))
  return mediaType && { type: kindOf(mediaType), path, mediaType, hash: await hashFile(path) }
}

/**
 * The bytes that `sniffMedia` needs. Read synchronously, because an asynchronous call would take longer than the read.
 */
export const firstBytes = (path: string): Uint8Array => {
  const file = openSync(path, 'r')
  try {
    const bytes = new Uint8Array(SNIFF_BYTES)
    return bytes.subarray(0, readSync(file, bytes))
  } finally {
    closeSync(file)
  }
}
