import type { Raster } from './raster'

const LOBES = 3

const lanczos = (x: number, a: number): number => {
  if (x === 0) return 1
  if (Math.abs(x) >= a) return 0
  const angle = Math.PI * x
  return (a * Math.sin(angle) * Math.sin(angle / a)) / (angle * angle)
}

/** The source samples of one output sample: they start at `first`, and their weights add up to 1. */
interface Taps {
  first: number
  weights: Float64Array
}

const tapsOf = (from: number, to: number): Taps[] => {
  const scale = from / to
  const stretch = Math.max(1, scale)
  const support = LOBES * stretch
  return Array.from({ length: to }, (_, i) => {
    const center = (i + 0.5) * scale - 0.5
    const first = Math.max(0, Math.floor(center - support))
    const last = Math.min(from - 1, Math.ceil(center + support))
    const weights = new Float64Array(last - first + 1)
    for (let tap = 0; tap < weights.length; tap++)
      weights[tap] = lanczos((first + tap - center) / stretch, LOBES)
    const sum = weights.reduce((total, weight) => total + weight, 0)
    return { first, weights: weights.map((weight) => weight / sum) }
  })
}

/** Multiplies colours by alpha, so that transparent pixels do not affect their neighbours. */
const premultiply = (source: Uint8Array, row: Float32Array): void => {
  for (let i = 0; i < row.length; i += 4) {
    const alpha = source[i + 3]! / 255
    row[i] = source[i]! * alpha
    row[i + 1] = source[i + 1]! * alpha
    row[i + 2] = source[i + 2]! * alpha
    row[i + 3] = source[i + 3]!
  }
}

const resampleRow = (source: Float32Array, taps: readonly Taps[], row: Float32Array): void => {
  let to = 0
  for (const { first, weights } of taps) {
    let r = 0
    let g = 0
    let b = 0
    let a = 0
    let from = first * 4
    for (let tap = 0; tap < weights.length; tap++) {
      const weight = weights[tap]!
      r += source[from++]! * weight
      g += source[from++]! * weight
      b += source[from++]! * weight
      a += source[from++]! * weight
    }
    row[to++] = r
    row[to++] = g
    row[to++] = b
    row[to++] = a
  }
}

/**
 * Colours are divided by the alpha as calculated, not by the clamped one, or edges would become brighter.
 * `Uint8ClampedArray` limits the results.
 */
const unpremultiply = (sums: Float64Array, result: Uint8ClampedArray, start: number): void => {
  for (let i = 0, to = start; i < sums.length; i += 4, to += 4) {
    const alpha = sums[i + 3]!
    if (alpha <= 0) continue
    result[to] = Math.round((sums[i]! / alpha) * 255)
    result[to + 1] = Math.round((sums[i + 1]! / alpha) * 255)
    result[to + 2] = Math.round((sums[i + 2]! / alpha) * 255)
    result[to + 3] = Math.round(alpha)
  }
}

/**
 * Lanczos resampling, the sharpest method. Resampled rows are discarded as soon as possible, so a large photo needs
 * little more memory than its result.
 */
export const lanczosResize = (raster: Raster, width: number, height: number): Raster => {
  const result = new Uint8ClampedArray(width * height * 4)
  const across = tapsOf(raster.width, width)
  const down = tapsOf(raster.height, height)
  const source = new Float32Array(raster.width * 4)
  const sums = new Float64Array(width * 4)
  const rows: Float32Array[] = []
  const spare: Float32Array[] = []
  let firstRow = 0
  for (let y = 0; y < height; y++) {
    const { first, weights } = down[y]!
    for (; firstRow < first; firstRow++) spare.push(...rows.splice(0, 1))
    while (rows.length < weights.length) {
      const start = (firstRow + rows.length) * source.length
      premultiply(raster.data.subarray(start, start + source.length), source)
      const row = spare.pop() ?? new Float32Array(width * 4)
      resampleRow(source, across, row)
      rows.push(row)
    }
    sums.fill(0)
    for (let tap = 0; tap < weights.length; tap++) {
      const row = rows[tap]!
      const weight = weights[tap]!
      for (let i = 0; i < sums.length; i++) sums[i]! += row[i]! * weight
    }
    unpremultiply(sums, result, y * sums.length)
  }
  return { width, height, data: new Uint8Array(result.buffer) }
}
