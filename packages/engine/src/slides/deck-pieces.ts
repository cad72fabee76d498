// Sends a deck in small replies: a few slides at a time, and their pictures separately.
import { randomBytes } from 'node:crypto'
import { constants } from 'node:fs'
import { open } from 'node:fs/promises'
import {
  type DeckFrames,
  type DeckPicture,
  MAX_ASSET_BYTES,
  MAX_FRAME_NAMES,
  MAX_SLIDES_REPLY_BYTES,
  type PictureChunk,
  typeOfName,
} from '@pelmoria/contract'
import { entryStatus } from '../core'
import { pictureFile } from '../frames'
import { deckDir } from './deck-paths'
import { liveDeck } from './deck-place'
import { mapSlides } from './deck-reading'
import { REMOTE_COPY } from './texts'

/** Space in a reply that is reserved for the names in `rest`. */
const REST_ROOM = MAX_FRAME_NAMES * 260
const CHUNK_BYTES = 4 * 1024 * 1024

const jsonBytes = (value: unknown): number => Buffer.byteLength(JSON.stringify(value))

/** Replaces each picture of the deck by a token. The tag is random, so that no slide's text can contain a token. */
const pictureTokens = (cwd: string, deck: string) => {
  const tag = randomBytes(12).toString('hex')
  const pictures = new Map<string, DeckPicture>()
  /** The token that stands for the picture in the slides' HTML; null if there is no such picture. */
  const tokenOf = (src: string): string | null => {
    const file = pictures.has(src) ? null : pictureFile(cwd, src, deckDir(cwd, deck))
    const status = file && entryStatus(file)
    if (status) {
      const token = `pmxpic-${pictures.size}-${tag}`
      pictures.set(src, { token, src, bytes: status.size, updatedAt: Math.floor(status.mtimeMs) })
    }
    return pictures.get(src)?.token ?? null
  }
  return { forFrame: () => tokenOf, used: () => [...pictures.values()] }
}

const areNames = (names: unknown): names is string[] =>
  Array.isArray(names) &&
  names.length > 0 &&
  names.length <= MAX_FRAME_NAMES &&
  names.every((name) => typeof name === 'string')

/**
 * Returns as many of the slides as fit into one reply, but at least the first readable one. `rest` names the others.
 */
export const deckFrames = async (cwd: string, deck: string, names: unknown): Promise<DeckFrames> => {
  if (!areNames(names)) throw new Error(REMOTE_COPY.badNames)
  const tokens = pictureTokens(cwd, deck)
  const place = liveDeck(cwd, deck, tokens)
  const reply: DeckFrames = { frames: [], pictures: [], rest: [] }
  let room = MAX_SLIDES_REPLY_BYTES - REST_ROOM - jsonBytes(reply)

  await mapSlides(place, new Set(names), (name, file) => {
    if (reply.rest.length > 0) return reply.rest.push(name)
    const frame = place.frame(name, file)
    const pictures = tokens.used().slice(reply.pictures.length)
    for (const record of [frame, ...pictures]) room -= jsonBytes(record) + 1
    if (room < 0 && reply.frames.length > 0) return reply.rest.push(name)
    reply.pictures.push(...pictures)
    return reply.frames.push(frame)
  })
  return reply
}

export const deckAsset = async (
  cwd: string,
  deck: string,
  src: string,
  offset: number,
): Promise<PictureChunk> => {
  const file = pictureFile(cwd, src, deckDir(cwd, deck))
  if (!file || !Number.isSafeInteger(offset) || offset < 0) throw new Error(REMOTE_COPY.noPicture)
  // The file may have been replaced by a link or a pipe since it was checked.
  const handle = await open(file, constants.O_RDONLY | constants.O_NONBLOCK | constants.O_NOFOLLOW).catch(
    (cause) => Promise.reject(new Error(REMOTE_COPY.noPicture, { cause })),
  )
  try {
    const status = await handle.stat()
    if (!status.isFile() || status.size > MAX_ASSET_BYTES) throw new Error(REMOTE_COPY.noPicture)
    const chunk = Buffer.alloc(Math.min(CHUNK_BYTES, Math.max(0, status.size - offset)))
    const { bytesRead } = await handle.read(chunk, 0, chunk.length, offset)
    return { data: chunk.toString('base64', 0, bytesRead), size: status.size, mediaType: typeOfName(src) }
  } finally {
    await handle.close()
  }
}
