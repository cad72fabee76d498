// Detects the type of media by its first bytes. File names and declared types are not trusted.
import type { ValueType } from '@pelmoria/contract'

/** The media types that are written to disk, with their file extensions. */
const EXT = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'video/mp4': 'mp4',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
  'audio/mpeg': 'mp3',
  'audio/wav': 'wav',
  'audio/mp4': 'm4a',
  'audio/ogg': 'ogg',
} as const

export type MediaType = keyof typeof EXT

/** The number of bytes that `sniffMedia` needs. */
export const SNIFF_BYTES = 16

const ascii = (bytes: Uint8Array, from: number, to: number): string =>
  String.fromCharCode(...bytes.subarray(from, to))

const isRiff = (bytes: Uint8Array, form: string): boolean =>
  ascii(bytes, 0, 4) === 'RIFF' && ascii(bytes, 8, 12) === form

export const sniff = (bytes: Uint8Array): 'image/png' | 'image/jpeg' | 'image/webp' | null => {
  if (bytes.length >= 8 && ascii(bytes, 0, 4) === '\x89PNG') return 'image/png'
  if (ascii(bytes, 0, 3) === '\xff\xd8\xff') return 'image/jpeg'
  return isRiff(bytes, 'WEBP') ? 'image/webp' : null
}

/** The major brand of an ISO media file such as MP4 or QuickTime. */
const brand = (bytes: Uint8Array): string | null =>
  bytes.length >= 12 && ascii(bytes, 4, 8) === 'ftyp' ? ascii(bytes, 8, 12) : null

const ofBrand = (name: string): MediaType => {
  if (name === 'qt  ') return 'video/quicktime'
  return name === 'M4A ' || name === 'M4B ' ? 'audio/mp4' : 'video/mp4'
}

export const sniffMedia = (bytes: Uint8Array): MediaType | null => {
  const picture = sniff(bytes)
  if (picture) return picture
  const iso = brand(bytes)
  if (iso) return ofBrand(iso)
  if (ascii(bytes, 0, 4) === '\x1a\x45\xdf\xa3') return 'video/webm'
  if (isRiff(bytes, 'WAVE')) return 'audio/wav'
  if (ascii(bytes, 0, 4) === 'OggS') return 'audio/ogg'
  const [first = 0, second = 0] = bytes
  const frame = bytes.length >= 3 && first === 0xff && second >= 0xe0
  return frame || ascii(bytes, 0, 3) === 'ID3' ? 'audio/mpeg' : null
}

export const kindOf = (mediaType: string): Exclude<ValueType, 'text' | 'mask'> => {
  if (mediaType.startsWith('video/')) return 'video'
  return mediaType.startsWith('audio/') ? 'audio' : 'image'
}

export const mediaExt = (mediaType: string): string | undefined =>
  Object.hasOwn(EXT, mediaType) ? EXT[mediaType as MediaType] : undefined

export const mediaOfName = (name: string): MediaType | null => {
  const extension = /\.(\w+)$/.exec(name)?.[1]?.toLowerCase()
  if (extension === 'jpeg') return 'image/jpeg'
  const types = Object.keys(EXT) as MediaType[]
  return types.find((type) => EXT[type] === extension) ?? null
}
