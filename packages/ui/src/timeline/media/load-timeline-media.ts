import type { EngineClient } from '@pelmoria/contract'
import { readMedia } from '../../attachments'
import { TL } from '../texts'

class FileChanged extends Error {
  constructor() {
    super(TL.noPreview)
  }
}

/**
 * Loads a whole media file into memory. Resolves to its object URL, which the caller revokes. If the file changes
 * meanwhile, it is loaded once more.
 */
export const loadTimelineMedia = async (
  { call }: EngineClient,
  sessionKey: string,
  name: string,
  media: string,
): Promise<string> => {
  const read = () => {
    let fileSize: number | undefined
    return readMedia(async (offset) => {
      const chunk = await call('timeline.readChunk', { sessionKey, name, media, offset })
      fileSize ??= chunk.size
      if (chunk.size !== fileSize) throw new FileChanged()
      return chunk
    })
  }
  const file = await read().catch((error) => {
    if (error instanceof FileChanged) return read()
    throw error
  })
  return URL.createObjectURL(file)
}
