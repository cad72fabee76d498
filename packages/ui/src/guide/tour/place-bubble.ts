/** In pixels of the window. */
export interface Rect {
  left: number
  top: number
  width: number
  height: number
}

interface BubblePlace {
  left: number
  top: number
  width: number
  /** From where the bubble grows. */
  transformOrigin: string
  origin: 'top' | 'bottom'
}

/** Space around the element that the tour points at. */
const PAD = 6
const BUBBLE_GAP = 8
const BUBBLE_W = 300
const BUBBLE_H = 190
/** Between the bubble and the window's edges. */
const GAP = 12
const PHONE = 768

const overlaps = (a: Rect, b: Rect): boolean =>
  a.left < b.left + b.width &&
  b.left < a.left + a.width &&
  a.top < b.top + b.height &&
  b.top < a.top + a.height

export const padded = ({ left, top, width, height }: Rect): Rect => ({
  left: left - PAD,
  top: top - PAD,
  width: width + 2 * PAD,
  height: height + 2 * PAD,
})

/**
 * Places the bubble below the element, above it, or at the window's top or bottom: the first place where it covers
 * nothing. Null if there is none.
 */
export const placeBubble = (
  box: Rect,
  avoid: readonly Rect[],
  viewportWidth: number,
  viewportHeight: number,
): BubblePlace | null => {
  const phone = viewportWidth < PHONE
  const width = phone ? viewportWidth - 2 * GAP : BUBBLE_W
  const middle = box.left + box.width / 2
  const left = phone ? GAP : Math.min(Math.max(GAP, middle - width / 2), viewportWidth - width - GAP)
  const last = viewportHeight - GAP - BUBBLE_H
  const places: [number, BubblePlace['origin']][] = [
    [box.top + box.height + PAD + BUBBLE_GAP, 'top'],
    [box.top - PAD - BUBBLE_GAP - BUBBLE_H, 'bottom'],
    [GAP, 'bottom'],
    [last, 'top'],
  ]
  const blocked = [padded(box), ...avoid]
  for (const [top, origin] of places) {
    const bubble = { left, top, width, height: BUBBLE_H }
    if (top < GAP || top > last || blocked.some((other) => overlaps(bubble, other))) continue
    const from = phone ? '50%' : `${middle - left}px`
    return { left, top, width, origin, transformOrigin: `${from} ${origin}` }
  }
  return null
}
