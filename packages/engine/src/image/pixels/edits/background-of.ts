/*
 * Selects the background by a flood fill that starts from the picture's border. The reference
 * colour is the median of the border pixels per channel, so a subject that touches a small part of
 * the edge hardly shifts it. Matching areas enclosed by the subject stay unselected, because the
 * fill moves only between direct neighbours.
 */
import { newPlane } from '../plane'
import type { Plane, Raster } from '../raster'
import { colorDistance } from './color-distance'

/** The indices of all pixels on the picture's edge. Corners appear twice. */
const edgeOf = ({ width, height }: Raster): number[] => {
  const edge: number[] = []
  for (let x = 0; x < width; x++) edge.push(x, (height - 1) * width + x)
  for (let y = 0; y < height; y++) edge.push(y * width, y * width + width - 1)
  return edge
}

/**
 * A typed array sorts by number, whereas a plain array's sort() would compare the values as text.
 */
const median = (values: readonly number[]): number =>
  Uint8Array.from(values).sort()[Math.floor(values.length / 2)]!

/** Selects the plain area that touches the picture's edge, with values of 0 or 1. */
export const backgroundOf = (raster: Raster, tolerance: number): Plane => {
  const { width, height, data } = raster
  const edge = edgeOf(raster)
  const medianOf = (channel: number) => median(edge.map((pixel) => data[pixel * 4 + channel]!))
  const color = { r: medianOf(0), g: medianOf(1), b: medianOf(2) }
  // Nearly transparent pixels match whatever colour they hide.
  const matches = (at: number) => data[at + 3]! < 8 || colorDistance(data, at, color) <= tolerance

  const plane = newPlane(width, height)
  // One slot per pixel is enough, since visit() marks a pixel before pushing it and skips marked
  // ones.
  const stack = new Uint32Array(width * height)
  let stackSize = 0
  const visit = (pixel: number) => {
    if (plane.data[pixel] || !matches(pixel * 4)) return
    plane.data[pixel] = 1
    stack[stackSize++] = pixel
  }
  edge.forEach(visit)
  while (stackSize > 0) {
    const pixel = stack[--stackSize]!
    const x = pixel % width
    // The column checks keep the fill from wrapping into the neighbouring row.
    if (x > 0) visit(pixel - 1)
    if (x < width - 1) visit(pixel + 1)
    if (pixel >= width) visit(pixel - width)
    if (pixel < (height - 1) * width) visit(pixel + width)
  }
  return plane
}
