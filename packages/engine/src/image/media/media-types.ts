import { typeOfBytes, type ValueType } from '@pelmoria/contract'

/** The media that the generation tools and timelines read and write. */
export type MediaType = Exclude<NonNullable<ReturnType<typeof typeOfBytes>>, 'image/gif'>

/** Detects the type by the first bytes. Null for GIF, which generation does not support. */
export const sniffMedia = (bytes: Uint8Array): MediaType | null => {
  const type = typeOfBytes(bytes)
  return type === 'image/gif' ? null : type
}

/** Like `sniffMedia`, but returns null for clips and sounds. */
export const sniff = (bytes: Uint8Array): 'image/png' | 'image/jpeg' | 'image/webp' | null => {
  const type = sniffMedia(bytes)
  return type === 'image/png' || type === 'image/jpeg' || type === 'image/webp' ? type : null
}

export const kindOf = (mediaType: string): Exclude<ValueType, 'text' | 'mask'> => {
  if (mediaType.startsWith('video/')) return 'video'
  return mediaType.startsWith('audio/') ? 'audio' : 'image'
}
