import type { ImageInput } from '@pelmoria/contract'

/** The smallest picture that every agent program accepts. */
export const PIXEL: ImageInput = {
  mediaType: 'image/png',
  data: 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
}
