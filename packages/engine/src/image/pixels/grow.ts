import { clamp01 } from './clamp'
import type { Plane } from './raster'

/** Stands for an infinite squared distance. */
const FAR = 1e20

/** Distance to the nearest selected pixel in the same column. */
const columnDistances = ({ width, height, data }: Plane): Float32Array => {
  const distances = new Float32Array(data.length)
  for (let i = 0; i < data.length; i++) {
    const above = i < width ? Math.sqrt(FAR) : distances[i - width]! + 1
    distances[i] = data[i]! >= 0.5 ? 0 : above
  }
  for (let i = (height - 1) * width - 1; i >= 0; i--)
    distances[i] = Math.min(distances[i]!, distances[i + width]! + 1)
  return distances
}

/**
 * Exact distance in pixels to the nearest value of at least 0.5, computed with the lower envelope of parabolas along
 * each row. About 10^10 everywhere if nothing is selected.
 */
export const distanceTo = (plane: Plane): Float32Array => {
  const { width, height } = plane
  const distances = columnDistances(plane)
  const squares = new Float64Array(width)
  // In the lower envelope, parabola `vertex[k]` is the lowest from `from[k]` to `from[k + 1]`.
  const vertex = new Uint32Array(width)
  const from = new Float64Array(width + 1)
  const meeting = (q: number, v: number) => (squares[q]! + q * q - (squares[v]! + v * v)) / (2 * q - 2 * v)
  for (let row = 0; row < height * width; row += width) {
    for (let x = 0; x < width; x++) squares[x] = distances[row + x]! ** 2
    let k = 0
    vertex[0] = 0
    from[0] = -FAR
    from[1] = FAR
    for (let q = 1; q < width; q++) {
      let start = meeting(q, vertex[k]!)
      while (start <= from[k]!) start = meeting(q, vertex[--k]!)
      vertex[++k] = q
      from[k] = start
      from[k + 1] = FAR
    }
    k = 0
    for (let q = 0; q < width; q++) {
      while (from[k + 1]! < q) k++
      distances[row + q] = Math.sqrt((q - vertex[k]!) ** 2 + squares[vertex[k]!]!)
    }
  }
  return distances
}

/** Extends the selection by r pixels, with a soft edge. */
export const grow = (plane: Plane, r: number): Plane => {
  const distances = distanceTo(plane)
  const data = plane.data.map((value, i) => Math.max(value, clamp01(r + 1 - distances[i]!)))
  return { width: plane.width, height: plane.height, data }
}
