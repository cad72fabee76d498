/** A decoded picture: straight RGBA, 8 bits each, rows from top to bottom. */
export interface Raster {
  width: number
  height: number
  data: Uint8Array
}

/** One number for each pixel, nominally 0 to 1: coverage, or the weight of a mask. */
export interface Plane {
  width: number
  height: number
  data: Float32Array
}

/** No larger picture is decoded, resized or made. */
export const MAX_PIXELS = 50_000_000
