/*
 * Rasterises mask shapes into one plane. Shape coordinates are shares of the picture's width and
 * height, so the same shapes fit any size. They are drawn in list order into the shared plane, and
 * an erasing shape therefore affects what was drawn before it.
 */
import type { MaskShape } from '@pelmoria/contract'
import { type Contour, ellipse, fillContours } from '../fill-contours'
import { newPlane } from '../plane'
import type { Plane } from '../raster'
import { stroke } from '../stroke'

/** The mask that these shapes draw. Later shapes cover earlier ones. */
export const drawShapes = (width: number, height: number, shapes: readonly MaskShape[]): Plane => {
  const plane = newPlane(width, height)
  const inPixels = (points: Contour): Contour => points.map(([x, y]) => [x * width, y * height])
  for (const shape of shapes) {
    switch (shape.type) {
      case 'stroke': {
        // The stroke width is a share of the shorter side: 0.1 on 200 × 100 pixels gives a radius
        // of 5.
        const radius = (shape.width * Math.min(width, height)) / 2
        stroke(plane, inPixels(shape.points), radius, shape.erase)
        break
      }
      case 'polygon':
        fillContours(plane, [inPixels(shape.points)], shape.erase)
        break
      case 'ellipse':
        fillContours(plane, [inPixels(ellipse(shape.x, shape.y, shape.w, shape.h))], shape.erase)
        break
      case 'rect': {
        const { x, y, w, h } = shape
        const corners: Contour = [
          [x, y],
          [x + w, y],
          [x + w, y + h],
          [x, y + h],
        ]
        fillContours(plane, [inPixels(corners)], shape.erase)
      }
    }
  }
  return plane
}
