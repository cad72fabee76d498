import { clamp } from '@pelmoria/contract'
import type { Point } from './layout/geometry'

export type View = Point & { zoom: number }

/** Zooms a view and keeps the given point in place. */
export const zoomAround = (
  { x, y, zoom: before }: View,
  factor: number,
  point: Point,
  [least, most]: readonly [number, number],
): View => {
  const zoom = clamp(before * factor, least, most)
  return { zoom, x: point.x - ((point.x - x) / before) * zoom, y: point.y - ((point.y - y) / before) * zoom }
}
