import { type Fields, fields, finite, isRecord, text, wavHeader } from '@pelmoria/contract'
import type { MediaBytes, MediaSource } from '../flow/media-bytes'
import { sniff, sniffMedia } from '../media/media-types'
import { bytesOf } from './media-json'

const MAX_DEPTH = 12

/** A base64 picture, or nothing if it is no supported picture. */
export const pictureIn = (value: unknown): MediaBytes[] => {
  const data = bytesOf(value)
  const mediaType = data && sniff(data)
  return mediaType ? [{ mediaType, data }] : []
}

/** Yields an answer's objects from the top down. Objects that `isLeaf` accepts are not searched further. */
function* objectsIn(value: unknown, isLeaf: (object: Fields) => boolean, depth = 0): Generator<Fields> {
  if (depth > MAX_DEPTH || value instanceof Uint8Array) return
  if (Array.isArray(value)) {
    for (const item of value) yield* objectsIn(item, isLeaf, depth + 1)
  } else if (isRecord(value)) {
    yield value
    if (isLeaf(value)) return
    for (const [name, field] of Object.entries(value)) {
      // `input` repeats what was sent, and `data` is the media itself.
      if (name !== 'input' && name !== 'data') yield* objectsIn(field, isLeaf, depth + 1)
    }
  }
}

/** All pictures in an answer of Google. */
export const imagesIn = (answer: unknown): MediaBytes[] => {
  const found: MediaBytes[] = []
  for (const { type, data, inlineData, inline_data } of objectsIn(answer, () => false)) {
    const candidates = [type === 'image' && data, fields(inlineData).data, fields(inline_data).data]
    for (const picture of candidates.flatMap(pictureIn)) {
      if (!found.some((other) => Buffer.compare(other.data, picture.data) === 0)) found.push(picture)
    }
  }
  return found
}

/** Google sometimes returns speech as raw samples ("audio/l16"), which players only accept with a WAV header. */
const playable = (data: Uint8Array, clip: Fields, usualType: string): MediaBytes => {
  const type = text(clip.mime_type) ?? usualType
  // For anything but raw samples, look at the bytes first: the declared type can be wrong.
  if (!/^audio\/l16\b/i.test(type)) return { mediaType: sniffMedia(data) ?? type, data }
  const rate = finite(clip.sample_rate) ?? Number(/rate=(\d+)/.exec(type)?.[1] ?? 24_000)
  const header = wavHeader(data.length, rate, finite(clip.channels) ?? 1)
  return { mediaType: 'audio/wav', data: Buffer.concat([header, data]) }
}

const clipsIn = (answer: Fields, type: 'video' | 'audio', usualType: string): MediaSource[] => {
  const isClip = (object: Fields) => object.type === type
  const start = answer.steps ?? answer.outputs ?? answer
  const clips = [...objectsIn(start, (object) => isClip(object) && Boolean(object.data))].filter(isClip)
  return clips.flatMap((clip): MediaSource[] => {
    const data = bytesOf(clip.data)
    const url = text(clip.uri)
    if (data) return [playable(data, clip, usualType)]
    return url ? [{ url }] : []
  })
}

export const videosIn = (answer: Fields): MediaSource[] => clipsIn(answer, 'video', 'video/mp4')

/** The last sound only: if an answer has several, each contains the earlier ones. */
export const audiosIn = (answer: Fields): MediaSource[] => clipsIn(answer, 'audio', 'audio/wav').slice(-1)
