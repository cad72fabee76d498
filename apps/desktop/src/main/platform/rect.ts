/*
 * Accepts an unknown value as a rectangle only if all four fields are finite numbers, and rounds
 * rectangles to whole pixels. A missing field or the text '10' gives undefined.
 */
import { fields } from '@pelmoria/contract'

/** A rectangle in device-independent pixels. */
export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

export const readRect = (value: unknown): Rect | undefined => {
  const { x, y, width, height } = fields(value)
  const rect = { x, y, width, height }
  return Object.values(rect).every(Number.isFinite) ? (rect as Rect) : undefined
}

export const rounded = ({ x, y, width, height }: Rect): Rect => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
})
