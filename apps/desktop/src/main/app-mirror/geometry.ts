import type { Rect } from '../platform'

/**
 * Position of a window for a slot. A window wider than the slot aligns with the slot's right edge. The position stays
 * inside the work area; a window that does not fit there shows its left and top edges.
 */
export function placeFor(slot: Rect, size: Pick<Rect, 'width' | 'height'>, area: Rect) {
  const x = size.width > slot.width + 1 ? slot.x + slot.width - size.width : slot.x
  return {
    x: Math.round(Math.max(area.x, Math.min(x, area.x + area.width - size.width))),
    y: Math.round(Math.max(area.y, Math.min(slot.y, area.y + area.height - size.height))),
  }
}

/**
 * The screen point at these fractions of a window. It never lies past the last pixel, which would belong to another
 * window.
 */
export function pointIn(bounds: Rect, fractions: { x: number; y: number }) {
  const along = (start: number, length: number, fraction: number) =>
    Math.min(Math.round(start + fraction * length), Math.floor(start + length - 1))
  return { x: along(bounds.x, bounds.width, fractions.x), y: along(bounds.y, bounds.height, fractions.y) }
}

export const scaled = ({ x, y, width, height }: Rect, scale: number): Rect => ({
  x: x * scale,
  y: y * scale,
  width: width * scale,
  height: height * scale,
})
