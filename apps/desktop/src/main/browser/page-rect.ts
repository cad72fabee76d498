import { fields } from '@pelmoria/contract'
import type { Rect } from '../platform'

export const readRect = (value: unknown): Rect | null => {
  const { x, y, width, height } = fields(value)
  return [x, y, width, height].every(Number.isFinite) ? ({ x, y, width, height } as Rect) : null
}

export const rounded = ({ x, y, width, height }: Rect): Rect => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
})
