import type { Display, Rect } from './desktop-platform'

type Size = Pick<Rect, 'width' | 'height'>

/** The area that two rectangles share. */
export function overlap(a: Rect, b: Rect): number {
  const { x, y } = shared(a, b)
  return Math.max(0, x) * Math.max(0, y)
}

/** A rectangle of this size, or of the area's where that is smaller, in the middle of the area. */
export function centred(size: Size, area: Rect): Rect {
  const width = Math.min(size.width, area.width)
  const height = Math.min(size.height, area.height)
  return {
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y + (area.height - height) / 2),
    width,
    height,
  }
}

export function primaryDisplay(displays: Display[]): Display {
  const display = displays.find(({ primary }) => primary) ?? displays[0]
  if (!display) throw new Error('there is no display')
  return display
}

/** The display that holds most of the rectangle; the nearest one when none holds any of it. */
export function matchingDisplay(displays: Display[], rect: Rect): Display {
  const fit = ({ bounds }: Display): number => {
    const { x, y } = shared(bounds, rect)
    return overlap(bounds, rect) || -Math.hypot(Math.min(0, x), Math.min(0, y))
  }
  return displays.reduce((best, one) => (fit(one) > fit(best) ? one : best), primaryDisplay(displays))
}

/** The display under a point that the operating system gives in real pixels. */
export function displayAtPixel(displays: Display[], { x, y }: { x: number; y: number }): Display {
  const holds = ({ bounds, scale }: Display) =>
    overlap(bounds, { x: x / scale, y: y / scale, width: 1 / scale, height: 1 / scale }) > 0
  return displays.find(holds) ?? primaryDisplay(displays)
}

/** The length that two rectangles share along each axis; a gap is negative. */
const shared = (a: Rect, b: Rect) => ({
  x: Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x),
  y: Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y),
})
