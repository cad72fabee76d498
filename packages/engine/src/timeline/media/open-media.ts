/*
 * Opens a media file, recognises its type by its first bytes and lends the open handle to a
 * callback. The handle is closed once the callback has finished or failed, so a caller may keep
 * the size, time and type, but not the handle.
 */
import type { FileHandle } from 'node:fs/promises'
import { SNIFF_BYTES } from '@pelmoria/contract'
import { type MediaType, sniffMedia } from '../../image'
import { openFile } from '../open-file'
import { MEDIA_COPY } from '../texts'

const MEDIA_MAX_BYTES = 512 * 1024 * 1024

export interface OpenMedia {
  handle: FileHandle
  size: number
  mtimeMs: number
  mediaType: MediaType
}

/** Opens the file, passes it to the callback, and closes it. */
export const withMedia = async <Result>(
  file: string,
  work: (media: OpenMedia) => Result | Promise<Result>,
): Promise<Result> => {
  const opened = await openFile(file, MEDIA_MAX_BYTES, MEDIA_COPY)
  try {
    const { buffer, bytesRead } = await opened.handle.read(Buffer.alloc(SNIFF_BYTES), 0, SNIFF_BYTES, 0)
    const mediaType = sniffMedia(buffer.subarray(0, bytesRead))
    if (!mediaType) throw new Error(MEDIA_COPY.notMedia)
    // Without `await` the handle would be closed while the callback is still reading.
    return await work({ ...opened, mediaType })
  } finally {
    await opened.handle.close()
  }
}
