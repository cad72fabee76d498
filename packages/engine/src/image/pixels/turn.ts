/*
 * Turns a picture by walking through its source pixels from another corner and in another
 * direction, while the output is filled in plain order.
 */
import type { Raster } from './raster'

/** Rotates and mirrors a picture by its EXIF orientation (1 to 8). Returns the same picture for other values. */
export const applyOrientation = (raster: Raster, orientation: number): Raster => {
  if (!(orientation >= 2 && orientation <= 8)) return raster
  const { width, height, data } = raster
  const fromRight = [2, 3, 7, 8].includes(orientation)
  const fromBottom = [3, 4, 6, 7].includes(orientation)
  const isExchanged = orientation >= 5
  const steps = [fromRight ? -1 : 1, fromBottom ? -width : width] as const
  const [across, down] = isExchanged ? [steps[1], steps[0]] : steps
  const size = isExchanged ? { width: height, height: width } : { width, height }

  // Views each RGBA pixel as one number, so a pixel moves in a single copy. The data must begin at
  // a multiple of 4 bytes in its buffer, or the constructor throws.
  const source = new Uint32Array(data.buffer, data.byteOffset, width * height)
  const pixels = new Uint32Array(source.length)
  // For orientation 6 and a 3×2 picture, `start` is 3, `across` is -3 and `down` is 1, so the
  // output rows take pixels 3 0, 4 1 and 5 2.
  const start = (fromRight ? width - 1 : 0) + (fromBottom ? (height - 1) * width : 0)
  for (let y = 0, to = 0; y < size.height; y++) {
    for (let x = 0, from = start + y * down; x < size.width; x++, from += across) pixels[to++] = source[from]!
  }
  return { ...size, data: new Uint8Array(pixels.buffer) }
}
