import { base64Bytes } from '../common'
import type { EngineClient } from '../engine-api'
import type { DeckPicture } from './deck'

/** A page's client, or the engine itself. */
export type DeckReader = Pick<EngineClient, 'call'>

/** Reads one picture of a deck's folder as a data URL. */
export const readPicture = async (
  client: DeckReader,
  sessionKey: string,
  deck: string,
  src: string,
): Promise<string> => {
  const chunkAt = (offset: number) => client.call('slides.asset', { sessionKey, deck, src, offset })
  const first = await chunkAt(0)
  const chunks = [first.data]
  let last = first
  let offset = base64Bytes(first.data)
  while (last.data && offset < last.size) {
    last = await chunkAt(offset)
    chunks.push(last.data)
    offset += base64Bytes(last.data)
  }
  // The base64 of each chunk has its own padding, so several chunks must be encoded again as a whole.
  const data = chunks.length === 1 ? first.data : btoa(chunks.map((chunk) => atob(chunk)).join(''))
  return `data:${first.mediaType};base64,${data}`
}

/** Replaces each picture's token with the picture's URL, if there is one. */
export const fillPictures = (
  page: string,
  pictures: readonly DeckPicture[],
  urlOf: (picture: DeckPicture) => string | undefined,
): string => {
  // Search for tokens before inserting pictures, which can be megabytes long.
  const used = pictures.filter(({ token }) => page.includes(token))
  return used.reduce((filled, picture) => {
    const url = urlOf(picture)
    return url ? filled.replaceAll(picture.token, () => url) : filled
  }, page)
}
