import { base64Bytes } from '../common'
import type { EngineClient } from '../engine-api'
import type { DeckPicture } from './deck'

/** A page's client, or the engine itself. */
export type DeckReader = Pick<EngineClient, 'call'>

/** One picture of a deck's folder as a data URL. */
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
  // Each chunk has its own padding, so several are encoded again as a whole.
  const data = chunks.length === 1 ? first.data : btoa(chunks.map((chunk) => atob(chunk)).join(''))
  return `data:${first.mediaType};base64,${data}`
}

/** Puts each picture's URL, where there is one, in the place of its token. */
export const fillPictures = (
  page: string,
  pictures: readonly DeckPicture[],
  urlOf: (picture: DeckPicture) => string | undefined,
): string => {
  // Tokens are looked for in the page as it came, not among megabytes of pictures that are already in.
  const used = pictures.filter(({ token }) => page.includes(token))
  return used.reduce((filled, picture) => {
    const url = urlOf(picture)
    return url ? filled.replaceAll(picture.token, () => url) : filled
  }, page)
}
