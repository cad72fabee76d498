import { isRecord } from '@pelmoria/contract'
import type { MediaBytes } from '../flow/media-bytes'
import { sniffMedia } from '../media/media-types'

/** The media of a record. Undefined if the bytes do not match the declared type. */
export const wireImage = (value: unknown): MediaBytes | undefined => {
  if (!isRecord(value) || typeof value.data !== 'string') return undefined
  const { mediaType } = value
  const data = Buffer.from(value.data, 'base64')
  return typeof mediaType === 'string' && sniffMedia(data) === mediaType ? { mediaType, data } : undefined
}
