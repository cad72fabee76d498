import type { EngineClient } from '@pelmoria/contract'
import { bytesOf } from '../../attachments/save-file'

/** A generated picture, or the one that enters a graph, as an address that the page can show. */
export const loadPicture = async (
  client: EngineClient,
  sessionKey: string,
  file: string,
): Promise<string> => {
  const { mediaType, data } = await client.call('image.read', { sessionKey, file })
  return `data:${mediaType};base64,${data}`
}

/** A video or a sound as a link to its bytes in the page's memory. The caller revokes it. */
export const loadVideo = async (client: EngineClient, sessionKey: string, file: string): Promise<string> => {
  const parts: Uint8Array<ArrayBuffer>[] = []
  let type = 'video/mp4'
  for (let offset = 0; ; ) {
    const { data, size, mediaType } = await client.call('image.readChunk', { sessionKey, file, offset })
    const part = bytesOf(data)
    parts.push(part)
    offset += part.length
    type = mediaType
    if (offset >= size || part.length === 0) return URL.createObjectURL(new Blob(parts, { type }))
  }
}
