import type { Plane } from './raster'

export type Point = readonly [x: number, y: number]

/** A closed polygon in pixels. Pixel (x, y) covers the square up to (x + 1, y + 1). */
export type Contour = readonly Point[]

const SUB = 5

interface Edge {
  top: number
  bottom: number
  /** x at the edge's upper end. */
  x: number
  slope: number
  /** 1 if the contour runs downward here, otherwise -1. */
  direction: number
  /** x on the current sample line. */
  at: number
}

const edgesOf = (contour: Contour): Edge[] =>
  contour.flatMap(([x0, y0], i) => {
    const [x1, y1] = contour[(i + 1) % contour.length]!
    if (y0 === y1) return []
    const slope = (x1 - x0) / (y1 - y0)
    return y0 < y1
      ? { top: y0, bottom: y1, x: x0, slope, direction: 1, at: 0 }
      : { top: y1, bottom: y0, x: x1, slope, direction: -1, at: 0 }
  })

/** Adds the coverage of a horizontal line from `xa` to `xb`. */
const span = (row: Float32Array, width: number, xa: number, xb: number, weight: number): void => {
  const a = Math.max(0, xa)
  const b = Math.min(width, xb)
  if (b <= a) return
  const first = Math.floor(a)
  const last = Math.floor(b)
  if (first === last) {
    row[first]! += (b - a) * weight
    return
  }
  row[first]! += (first + 1 - a) * weight
  for (let x = first + 1; x < last; x++) row[x]! += weight
  if (last < width) row[last]! += (b - last) * weight
}

/** The edges that cross the line at `y`, from left to right. Expects only edges that begin above it. */
const crossings = (edges: Edge[], y: number): Edge[] => {
  const crossing = edges.filter(({ bottom }) => y < bottom)
  for (const edge of crossing) edge.at = edge.x + (y - edge.top) * edge.slope
  return crossing.sort((a, b) => a.at - b.at)
}

/** Fills a sample line by the non-zero winding rule. */
const fillLine = (row: Float32Array, width: number, edges: readonly Edge[]): void => {
  let winding = 0
  for (let i = 0; i + 1 < edges.length; i++) {
    winding += edges[i]!.direction
    if (winding !== 0) span(row, width, edges[i]!.at, edges[i + 1]!.at, 1 / SUB)
  }
}

/**
 * Draws or erases a shape with antialiased edges. Coverage is exact horizontally and sampled at five lines per row.
 * Overlapping shapes do not add up.
 */
export const fillContours = (plane: Plane, contours: readonly Contour[], erase = false): void => {
  const { width, height, data } = plane
  const edges = contours.flatMap(edgesOf).sort((a, b) => a.top - b.top)
  if (!edges.length) return
  const bottom = edges.reduce((lowest, edge) => Math.max(lowest, edge.bottom), Number.NEGATIVE_INFINITY)
  const row = new Float32Array(width + 1)
  let begun = 0
  let crossing: Edge[] = []
  for (let y = Math.max(0, Math.floor(edges[0]!.top)); y <= Math.min(height - 1, Math.ceil(bottom)); y++) {
    row.fill(0)
    for (let line = 0; line < SUB; line++) {
      const sample = y + (line + 0.5) / SUB
      while (begun < edges.length && edges[begun]!.top <= sample) crossing.push(edges[begun++]!)
      crossing = crossings(crossing, sample)
      fillLine(row, width, crossing)
    }
    for (let x = 0, at = y * width; x < width; x++, at++) cover(data, at, Math.min(1, row[x]!), erase)
  }
}

/** Sets a pixel to the larger of the old and new coverage, or erases the new coverage. */
export const cover = (data: Float32Array, at: number, coverage: number, erase: boolean): void => {
  if (coverage <= 0) return
  data[at] = erase ? Math.max(0, data[at]! - coverage) : Math.max(data[at]!, coverage)
}

/** An ellipse in the given box, starting at its rightmost point. */
export const ellipse = (x: number, y: number, w: number, h: number, steps = 128): Contour =>
  Array.from({ length: steps }, (_, i) => {
    const angle = (i / steps) * 2 * Math.PI
    return [x + w / 2 + (Math.cos(angle) * w) / 2, y + h / 2 + (Math.sin(angle) * h) / 2]
  })
