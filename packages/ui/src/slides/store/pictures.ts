import { type DeckPicture, type EngineClient, readPicture } from '@pelmoria/contract'
import { Lru } from './lru'

/** Counted in characters of data URLs. */
const MAX_PICTURE_BYTES = 64 * 1024 * 1024

interface PictureStore {
  cache: Lru<string>
  reading: Map<string, Promise<string | undefined>>
}

const pictureStores = new WeakMap<EngineClient, PictureStore>()

const picturesOf = (client: EngineClient): PictureStore => {
  const store = pictureStores.get(client) ?? { cache: new Lru<string>(MAX_PICTURE_BYTES), reading: new Map() }
  pictureStores.set(client, store)
  return store
}

/** A changed picture gets a new key. The cache drops the old entry in time. */
export const pictureKey = (
  sessionKey: string,
  deck: string,
  { src, bytes, updatedAt }: DeckPicture,
): string => [sessionKey, deck, src, bytes, updatedAt].join('\n')

export const cachedPicture = (client: EngineClient, key: string): string | undefined =>
  picturesOf(client).cache.peek(key)

/** Loads the data URL of each picture, by its token. Pictures that cannot be read are left out. Never fails. */
export const pictureUrls = async (
  client: EngineClient,
  sessionKey: string,
  deck: string,
  pictures: readonly DeckPicture[],
): Promise<Map<string, string>> => {
  const { cache, reading } = picturesOf(client)
  const read = async (key: string, src: string) => {
    try {
      const url = await readPicture(client, sessionKey, deck, src)
      cache.set(key, url, url.length)
      return url
    } catch {
      return undefined // The page shows a broken picture until it is read again.
    } finally {
      reading.delete(key)
    }
  }
  const urls = new Map<string, string>()
  await Promise.all(
    pictures.map(async (picture) => {
      const key = pictureKey(sessionKey, deck, picture)
      if (!cache.has(key) && !reading.has(key)) reading.set(key, read(key, picture.src))
      const url = cache.get(key) ?? (await reading.get(key))
      if (url) urls.set(picture.token, url)
    }),
  )
  return urls
}
