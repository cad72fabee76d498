/*
 * Joins the chunks of a media file into one blob, with each decoded length setting the next
 * offset.
 */
import type { MediaChunk } from '@pelmoria/contract'
import { bytesOf } from './save-file'

/** Reads a media file from the engine, chunk by chunk. */
export const readMedia = async (readChunk: (offset: number) => Promise<MediaChunk>): Promise<Blob> => {
  const pieces: Uint8Array<ArrayBuffer>[] = []
  for (let offset = 0; ; ) {
    const { data, size, mediaType } = await readChunk(offset)
    const piece = bytesOf(data)
    pieces.push(piece)
    offset += piece.length
    // An empty piece also ends the loop, since the offset would no longer advance.
    if (offset >= size || piece.length === 0) return new Blob(pieces, { type: mediaType })
  }
}
