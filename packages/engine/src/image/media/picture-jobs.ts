import { readFile } from 'node:fs/promises'
import { sniff } from './media-types'
import { preview } from './preview'

export const PICTURE_JOBS = {
  /** A thumbnail of a picture file as JPEG, with white in place of transparency. Null when the file cannot be read. */
  preview: async (given: { file: string; side?: number; quality?: number }): Promise<Uint8Array | null> => {
    const data = await readFile(given.file).catch(() => null)
    const mediaType = data && sniff(data)
    return mediaType && preview({ mediaType, data }, given.side, given.quality)
  },
}
