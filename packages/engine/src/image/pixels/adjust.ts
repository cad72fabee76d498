/*
 * Changes tone and sharpness of RGBA pictures byte by byte. Brightness, contrast and gamma go into
 * one lookup table, while saturation needs the three channels together and is applied to the
 * looked-up values. Sharpening pushes a channel away from its blurred copy. Alpha passes through
 * both unchanged, and the source bytes are not written.
 */
import { blur } from './blur'
import { clamp, clamp01 } from './clamp'
import { newPlane } from './plane'
import type { Raster } from './raster'

/**
 * blur() turns this into a box radius of 1, the smallest that blurs. Below 0.85 it would return
 * its input, and sharpening would have no effect.
 */
const SHARPEN_RADIUS = 1.7
const SHARPEN_GAIN = 1.5

const numberOr = (value: unknown, otherwise: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise

/**
 * Contrast pivots on 128, then brightness shifts the result: with contrast 0.5 the gain is 2, so
 * 100 becomes 72. Clamping to 0–1 comes before the power, because a negative base would give NaN.
 */
const toneTable = (brightness: number, contrast: number, gamma: number): Uint8Array => {
  const gain = contrast >= 0 ? 1 / Math.max(0.01, 1 - contrast) : 1 + contrast
  return Uint8Array.from({ length: 256 }, (_, value) =>
    clamp(255 * clamp01(((value - 128) * gain + 128 + brightness * 255) / 255) ** (1 / gamma)),
  )
}

/** Changes of a picture's tone. A missing or invalid number changes nothing. */
export type Tone = Partial<Record<'brightness' | 'contrast' | 'saturation' | 'gamma', unknown>>

export const adjustRaster = ({ width, height, data: source }: Raster, tone: Tone): Raster => {
  const saturation = numberOr(tone.saturation, 0)
  const table = toneTable(numberOr(tone.brightness, 0), numberOr(tone.contrast, 0), numberOr(tone.gamma, 1))
  const data = new Uint8Array(source.length)
  for (let i = 0; i < data.length; i += 4) {
    const r = table[source[i]!]!
    const g = table[source[i + 1]!]!
    const b = table[source[i + 2]!]!
    // Saturation -1 leaves grey, the luma itself; 0 skips the mixing and keeps the table's values.
    const luma = saturation && 0.299 * r + 0.587 * g + 0.114 * b
    data[i] = saturation ? clamp(luma + (r - luma) * (1 + saturation)) : r
    data[i + 1] = saturation ? clamp(luma + (g - luma) * (1 + saturation)) : g
    data[i + 2] = saturation ? clamp(luma + (b - luma) * (1 + saturation)) : b
    data[i + 3] = source[i + 3]!
  }
  return { width, height, data }
}

/** Applies an unsharp mask to each colour channel. An amount of 0 returns the same picture. */
export const sharpen = (raster: Raster, amount: number): Raster => {
  if (amount <= 0) return raster
  const { width, height } = raster
  const data = raster.data.slice()
  for (let channel = 0; channel < 3; channel++) {
    const plane = newPlane(width, height)
    for (let i = 0; i < plane.data.length; i++) plane.data[i] = raster.data[i * 4 + channel]!
    const blurred = blur(plane, SHARPEN_RADIUS).data
    for (let i = 0; i < plane.data.length; i++) {
      const value = plane.data[i]!
      // With amount 1, a value of 120 over a blurred 100 becomes 150.
      data[i * 4 + channel] = clamp(value + (value - blurred[i]!) * amount * SHARPEN_GAIN)
    }
  }
  return { width, height, data }
}
