import type { EngineClient } from '@pelmoria/contract'
import { readMedia } from '../../attachments'
import { TL } from '../texts'

class FileChanged extends Error {
  constructor() {
    super(TL.noPreview)
  }
}

/**
 * The whole file of one of a timeline's media, as a link to its bytes in the page's memory. The caller revokes it. A
 * file that changes meanwhile is read once more from its start.
 */
export const loadTimelineMedia = async (
  { call }: EngineClient,
  sessionKey: string,
  name: string,
  media: string,
): Promise<string> => {
  const read = () => {
    let whole: number | undefined
    return readMedia(async (offset) => {
      const chunk = await call('timeline.readChunk', { sessionKey, name, media, offset })
      whole ??= chunk.size
      if (chunk.size !== whole) throw new FileChanged()
      return chunk
    })
  }
  const file = await read().catch((error) => {
    if (error instanceof FileChanged) return read()
    throw error
  })
  return URL.createObjectURL(file)
}
