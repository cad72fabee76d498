import type { Display, Rect } from './desktop-platform'

type Size = Pick<Rect, 'width' | 'height'>

/** The area that two rectangles share. */
export function overlap(a: Rect, b: Rect): number {
  const { x, y } = sharedLengths(a, b)
  return Math.max(0, x) * Math.max(0, y)
}

/** A rectangle of this size in the middle of the area, shrunk if it does not fit. */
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

/** The display that shows most of the rectangle; the nearest one if none shows any of it. */
export function matchingDisplay(displays: Display[], rect: Rect): Display {
  /** The overlapping area; without one, the negative distance. */
  const closeness = ({ bounds }: Display): number => {
    const { x, y } = sharedLengths(bounds, rect)
    return overlap(bounds, rect) || -Math.hypot(Math.min(0, x), Math.min(0, y))
  }
  return displays.reduce(
    (best, one) => (closeness(one) > closeness(best) ? one : best),
    primaryDisplay(displays),
  )
}

/** The display at a point that the operating system gives in physical pixels. */
export function displayAtPixel(displays: Display[], { x, y }: { x: number; y: number }): Display {
  const inPixels = displaysInPixels(displays)
  // The nearest one, since sizes and positions are rounded.
  const found = matchingDisplay(inPixels, { x, y, width: 1, height: 1 })
  return displays[inPixels.indexOf(found)] ?? primaryDisplay(displays)
}

/** Converts a rectangle to the operating system's physical pixels. */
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

/** The gap, in device-independent pixels, that touching displays may have because of rounding. */
const ROUNDING = 2

/**
 * The displays with their bounds in physical pixels. If their scales differ, the browser shrinks each display and moves
 * it back to its neighbour, starting at the primary one. This reverses those steps.
 */
function displaysInPixels(displays: Display[]): Display[] {
  const primary = primaryDisplay(displays)
  const placed = new Map([[primary, scaledRect(primary)]])
  for (const [neighbour, at] of placed) {
    for (const display of displays) {
      const { x, y } = sharedLengths(neighbour.bounds, display.bounds)
      if (placed.has(display) || Math.min(x, y) < -ROUNDING) continue
      const size = scaledRect(display)
      /**
       * The display's position on one axis in physical pixels. Beyond an edge of `neighbour` it touches that edge;
       * otherwise its offset is scaled.
       */
      const along = (axis: 'x' | 'y', side: 'width' | 'height') => {
        const startOffset = display.bounds[axis] - neighbour.bounds[axis]
        const endOffset = startOffset + display.bounds[side] - neighbour.bounds[side]
        if (startOffset >= neighbour.bounds[side]) return at[axis] + at[side]
        if (startOffset + display.bounds[side] <= 0) return at[axis] - size[side]
        if (startOffset < 0 && endOffset <= 0)
          return at[axis] + at[side] + endOffset * neighbour.scale - size[side]
        return at[axis] + startOffset * (startOffset < 0 ? display : neighbour).scale
      }
      placed.set(display, { ...size, x: along('x', 'width'), y: along('y', 'height') })
    }
  }
  return displays.map((display) => ({ ...display, bounds: placed.get(display) ?? scaledRect(display) }))
}

const scaledRect = ({ bounds, scale }: Display): Rect => ({
  x: bounds.x * scale,
  y: bounds.y * scale,
  width: bounds.width * scale,
  height: bounds.height * scale,
})

/** The length that two rectangles share on each axis; a gap is negative. */
const sharedLengths = (a: Rect, b: Rect) => ({
  x: Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x),
  y: Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y),
})
