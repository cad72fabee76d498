import type { BrowserBounds } from '@pelmoria/contract'

interface Edges {
  left: number
  top: number
  right: number
  bottom: number
}

/** The intersection of all rectangles, or null if it is smaller than a pixel. */
const clipRect = (all: Edges[]): BrowserBounds | null => {
  const x = Math.max(...all.map(({ left }) => left))
  const y = Math.max(...all.map(({ top }) => top))
  const width = Math.min(...all.map(({ right }) => right)) - x
  const height = Math.min(...all.map(({ bottom }) => bottom)) - y
  return width >= 1 && height >= 1 ? { x, y, width, height } : null
}

/** The part of an element that neither the window nor an ancestor clips, or null if nothing is visible. */
export const visibleRect = (element: Element): BrowserBounds | null => {
  if (getComputedStyle(element).visibility === 'hidden') return null
  const edges: Edges[] = [
    element.getBoundingClientRect(),
    { left: 0, top: 0, right: innerWidth, bottom: innerHeight },
  ]
  for (let above = element.parentElement; above && above !== document.body; above = above.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(above)
    if (overflowX !== 'visible' || overflowY !== 'visible') edges.push(above.getBoundingClientRect())
  }
  return clipRect(edges)
}

export const sameRect = (a: BrowserBounds | null, b: BrowserBounds | null): boolean =>
  a === b || (!!a && !!b && a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height)
