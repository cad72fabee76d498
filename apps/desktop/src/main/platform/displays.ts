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
  const inPixels = displaysInPixels(displays)
  // The nearest one, since sizes and places are rounded.
  const found = matchingDisplay(inPixels, { x, y, width: 1, height: 1 })
  return displays[inPixels.indexOf(found)] ?? primaryDisplay(displays)
}

/** The rectangle in the operating system's real pixels. */
export function toPixels(displays: Display[], rect: Rect): Rect {
  const display = matchingDisplay(displays, rect)
  const { bounds, scale } = display
  const origin = displaysInPixels(displays)[displays.indexOf(display)]?.bounds ?? bounds
  return {
    x: origin.x + (rect.x - bounds.x) * scale,
    y: origin.y + (rect.y - bounds.y) * scale,
    width: rect.width * scale,
    height: rect.height * scale,
  }
}

/** Displays that touch may be so far apart in device-independent pixels. */
const ROUNDING = 2

/**
 * The displays with their bounds in real pixels. When their scales differ, the browser shrinks each one and moves it up
 * to its neighbour again, from the primary one outwards. This goes the same way back.
 */
function displaysInPixels(displays: Display[]): Display[] {
  const primary = primaryDisplay(displays)
  const placed = new Map([[primary, enlarged(primary)]])
  for (const [neighbour, at] of placed) {
    for (const display of displays) {
      const { x, y } = shared(neighbour.bounds, display.bounds)
      if (placed.has(display) || Math.min(x, y) < -ROUNDING) continue
      const size = enlarged(display)
      const along = (axis: 'x' | 'y', side: 'width' | 'height') => {
        const before = display.bounds[axis] - neighbour.bounds[axis]
        const after = before + display.bounds[side] - neighbour.bounds[side]
        if (before >= neighbour.bounds[side]) return at[axis] + at[side]
        if (before + display.bounds[side] <= 0) return at[axis] - size[side]
        if (before < 0 && after <= 0) return at[axis] + at[side] + after * neighbour.scale - size[side]
        return at[axis] + before * (before < 0 ? display : neighbour).scale
      }
      placed.set(display, { ...size, x: along('x', 'width'), y: along('y', 'height') })
    }
  }
  return displays.map((display) => ({ ...display, bounds: placed.get(display) ?? enlarged(display) }))
}

const enlarged = ({ bounds, scale }: Display): Rect => ({
  x: bounds.x * scale,
  y: bounds.y * scale,
  width: bounds.width * scale,
  height: bounds.height * scale,
})

/** The length that two rectangles share along each axis; a gap is negative. */
const shared = (a: Rect, b: Rect) => ({
  x: Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x),
  y: Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y),
})
