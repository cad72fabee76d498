// Generated pictures, and the same operations in ImageMagick to check ours.
import { execFileSync } from 'node:child_process'
import type { Raster } from '../src/image/pixels/raster'

/** Waves with fine detail. Unless `opaque`, the alpha channel goes from transparent to opaque. */
export const testPicture = (width: number, height: number, opaque = true): Raster => {
  const data = new Uint8Array(width * height * 4)
  for (let i = 0; i < width * height; i++) {
    const x = i % width
    const y = Math.floor(i / width)
    const wave = (speed: number) => 128 + 90 * Math.sin(x / speed) * Math.cos(y / 5) + ((x * 7 + y * 13) % 32)
    const alpha = Math.round((255 * x) / Math.max(1, width - 1))
    data.set([wave(3), wave(7), wave(11), opaque ? 255 : alpha], i * 4)
  }
  return { width, height, data }
}

export const magick = (args: readonly string[], input: Uint8Array = new Uint8Array()): Uint8Array =>
  execFileSync('convert', args, { input, maxBuffer: 2 ** 30, stdio: ['pipe', 'pipe', 'inherit'] })

/** The picture after ImageMagick's operations, which must result in the given size. */
export const magickRaster = (
  { width, height, data }: Raster,
  operations: readonly string[],
  size: { width: number; height: number } = { width, height },
): Raster => ({
  ...size,
  data: magick(['-depth', '8', '-size', `${width}x${height}`, 'rgba:-', ...operations, 'rgba:-'], data),
})

/** The largest and the average difference of a channel between two pictures. */
export const difference = (one: Raster, other: Raster): { most: number; mean: number } => {
  if (one.data.length !== other.data.length) throw new Error('the pictures differ in size')
  let most = 0
  let sum = 0
  one.data.forEach((value, i) => {
    const off = Math.abs(value - (other.data[i] ?? 0))
    most = Math.max(most, off)
    sum += off
  })
  return { most, mean: sum / one.data.length }
}
