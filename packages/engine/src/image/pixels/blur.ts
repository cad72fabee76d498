import type { Plane } from './raster'

/** Box blur along each row: the mean of 2r + 1 values, from a running sum. The edge values repeat beyond the ends. */
const rowPass = (values: Float32Array, width: number, height: number, r: number, result: Float32Array) => {
  const share = 1 / (2 * r + 1)
  for (let y = 0; y < height; y++) {
    const first = y * width
    const last = first + width - 1
    let sum = 0
    for (let i = -r; i <= r; i++) sum += values[Math.min(last, Math.max(first, first + i))]!
    for (let at = first; at <= last; at++) {
      result[at] = sum * share
      sum += values[Math.min(last, at + r + 1)]! - values[Math.max(first, at - r)]!
    }
  }
}

/** Box blur along the columns. All columns are summed at once, so that memory is read in order. */
const columnPass = (values: Float32Array, width: number, height: number, r: number, result: Float32Array) => {
  const share = 1 / (2 * r + 1)
  const sums = new Float64Array(width)
  const rowAt = (y: number) => Math.min(height - 1, Math.max(0, y)) * width
  for (let i = -r; i <= r; i++) {
    const row = rowAt(i)
    for (let x = 0; x < width; x++) sums[x]! += values[row + x]!
  }
  for (let y = 0; y < height; y++) {
    const entering = rowAt(y + r + 1)
    const leaving = rowAt(y - r)
    const row = y * width
    for (let x = 0; x < width; x++) {
      const sum = sums[x]!
      result[row + x] = sum * share
      sums[x] = sum + values[entering + x]! - values[leaving + x]!
    }
  }
}

/** Box blur in one direction. */
const boxPass = (
  values: Float32Array,
  width: number,
  height: number,
  r: number,
  along: 'rows' | 'columns',
  result: Float32Array,
): void => (along === 'rows' ? rowPass : columnPass)(values, width, height, r, result)

/** Three box blurs approximate a Gaussian blur. A radius below a pixel returns the same plane. */
export const blur = (plane: Plane, radius: number): Plane => {
  const r = Math.round(radius / 1.7)
  if (r < 1) return plane
  const { width, height } = plane
  const across = new Float32Array(plane.data.length)
  const data = new Float32Array(plane.data.length)
  for (let round = 0; round < 3; round++) {
    boxPass(round ? data : plane.data, width, height, r, 'rows', across)
    boxPass(across, width, height, r, 'columns', data)
  }
  return { width, height, data }
}
