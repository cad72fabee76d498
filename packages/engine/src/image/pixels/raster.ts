/** A decoded picture: RGBA with straight alpha, 8 bits per channel, rows from top to bottom. */
export interface Raster {
  width: number
  height: number
  data: Uint8Array
}

/** One number per pixel, normally from 0 to 1: coverage, or the value of a mask. */
export interface Plane {
  width: number
  height: number
  data: Float32Array
}

/** The maximum size for decoding, resizing and creating pictures. */
export const MAX_PIXELS = 50_000_000
