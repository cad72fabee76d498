import { base64Bytes } from '../common/base64'

/** A picture in a message of a room. */
export interface RoomImage {
  type: string
  /** Base64. */
  data: string
  w: number
  h: number
}

const ROOM_IMAGE_TYPES: readonly unknown[] = ['image/webp', 'image/jpeg', 'image/png']
export const ROOM_IMAGE_MAX = 4
export const ROOM_IMAGE_BYTES = 900_000
const SIDE_MAX = 4096
const BASE64 = /^[A-Za-z0-9+/]+={0,2}$/

const isSide = (value: unknown): boolean =>
  Number.isInteger(value) && (value as number) >= 1 && (value as number) <= SIDE_MAX

export const parseRoomImage = (value: unknown): RoomImage | null => {
  const { type, data, w, h } = (value ?? {}) as RoomImage
  if (!ROOM_IMAGE_TYPES.includes(type) || !isSide(w) || !isSide(h)) return null
  if (typeof data !== 'string' || data.length % 4 > 0 || base64Bytes(data) > ROOM_IMAGE_BYTES) return null
  return BASE64.test(data) ? { type, data, w, h } : null
}

/**
 * Parses the pictures to send with a room message; null when `value` is missing. Throws for an empty or invalid list.
 */
export const parseRoomImages = (value: unknown): RoomImage[] | null => {
  if (value === undefined || value === null) return null
  const images = Array.isArray(value) && value.length <= ROOM_IMAGE_MAX ? value.map(parseRoomImage) : []
  if (images.length === 0 || images.includes(null)) throw new Error('bad_images')
  return images as RoomImage[]
}
