import type { EngineClient } from '@pelmoria/contract'
import { readMedia } from '../../attachments'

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
export const loadVideo = async (client: EngineClient, sessionKey: string, file: string): Promise<string> =>
  URL.createObjectURL(
    await readMedia((offset) => client.call('image.readChunk', { sessionKey, file, offset })),
  )
