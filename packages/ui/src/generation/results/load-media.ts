import type { EngineClient } from '@pelmoria/contract'
import { readMedia } from '../../attachments'

/** Loads a generated or imported picture. Resolves to an address that the page can show. */
export const loadPicture = async (
  client: EngineClient,
  sessionKey: string,
  file: string,
): Promise<string> => {
  const { mediaType, data } = await client.call('image.read', { sessionKey, file })
  return `data:${mediaType};base64,${data}`
}

/** Loads a video or a sound into memory. Resolves to its object URL, which the caller revokes. */
export const loadVideo = async (client: EngineClient, sessionKey: string, file: string): Promise<string> =>
  URL.createObjectURL(
    await readMedia((offset) => client.call('image.readChunk', { sessionKey, file, offset })),
  )
