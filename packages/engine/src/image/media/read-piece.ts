import type { FileHandle } from 'node:fs/promises'
import type { MediaChunk } from '@pelmoria/contract'

const CHUNK_BYTES = 4 * 1024 * 1024

/** The next chunk of a large file, and the file's size. */
export const readPiece = async (
  file: FileHandle,
  offset: number,
): Promise<Pick<MediaChunk, 'data' | 'size'>> => {
  const { size } = await file.stat()
  const piece = Buffer.alloc(Math.max(0, Math.min(CHUNK_BYTES, size - offset)))
  const { bytesRead } = await file.read(piece, 0, piece.length, offset)
  return { data: piece.toString('base64', 0, bytesRead), size }
}
