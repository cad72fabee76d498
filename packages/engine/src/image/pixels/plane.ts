/*
 * Converts between planes and RGBA pictures, so that `planeTo` can scale a plane with the picture
 * code: it paints the plane as opaque grey, resizes that and reads the brightness back. Scaling
 * therefore goes through 8 bits per pixel: values outside 0 to 1 are clamped and finer steps than
 * 1/255 are lost.
 */
import { clamp01 } from './clamp'
import type { Plane, Raster } from './raster'
import { resize } from './resize'

export const newPlane = (width: number, height: number, fill = 0): Plane => {
  const data = new Float32Array(width * height)
  return { width, height, data: fill ? data.fill(fill) : data }
}

/** The plane as an opaque grey picture. */
export const planeToRaster = ({ width, height, data }: Plane): Raster => {
  const raster = new Uint8Array(data.length * 4).fill(255)
  for (let i = 0, to = 0; i < data.length; i++, to += 4) {
    // A Uint8Array drops the fraction, so adding 0.5 rounds: 0.5 becomes 128, and 1 gives 255.5,
    // which is stored as 255.
    const grey = clamp01(data[i]!) * 255 + 0.5
    raster[to] = grey
    raster[to + 1] = grey
    raster[to + 2] = grey
  }
  return { width, height, data: raster }
}

/** Brightness multiplied by alpha. */
export const rasterToPlane = ({ width, height, data }: Raster): Plane => {
  const plane = newPlane(width, height)
  for (let i = 0, from = 0; i < plane.data.length; i++, from += 4) {
    const luma = 0.299 * data[from]! + 0.587 * data[from + 1]! + 0.114 * data[from + 2]!
    plane.data[i] = (luma / 255) * (data[from + 3]! / 255)
  }
  return plane
}

/** Scales a plane. Returns the same one if the size fits. */
export const planeTo = (plane: Plane, width: number, height: number): Plane =>
  plane.width === width && plane.height === height
    ? plane
    : rasterToPlane(resize(planeToRaster(plane), width, height))
