import type { PageBox } from '@pelmoria/contract'
import { documentHeight, hasArea, viewBox, viewSize } from './elements'

export type DragKind = 'move' | 'size'

/** Positions of vertical (`xs`) and horizontal (`ys`) lines in the visible area. */
export interface Lines {
  xs: number[]
  ys: number[]
}

const SIBLINGS = 200
/** The points of a box that snap, as fractions of its size. */
const MARKS = { move: [0, 0.5, 1], size: [1] }

const snapAxis = (marks: number[], lines: number[], tolerance: number) => {
  let shift: number | undefined
  for (const line of lines) {
    for (const mark of marks) {
      const gap = Math.abs(line - mark)
      if (gap <= tolerance && (shift === undefined || gap < Math.abs(shift))) shift = line - mark
    }
  }
  const by = shift ?? 0
  const met = lines.filter((line) => marks.some((mark) => Math.abs(mark + by - line) < 0.5))
  return { shift: by, lines: [...new Set(met)] }
}

/** Returns the offset that moves a box to the nearest lines, and the lines that it then touches. */
export const snapBox = (box: PageBox, xs: number[], ys: number[], tolerance: number, kind: DragKind) => {
  const marks = (start: number, size: number) => MARKS[kind].map((share) => start + size * share)
  const x = snapAxis(marks(box.x, box.w), xs, tolerance)
  const y = snapAxis(marks(box.y, box.h), ys, tolerance)
  return { dx: x.shift, dy: y.shift, xs: x.lines, ys: y.lines }
}

/** The lines to which the element snaps: the edges and centres of the page and of the element's siblings. */
export const targetsOf = (element: Element, skip: readonly Element[] = []): Lines => {
  const siblings = [...(element.parentElement?.children ?? [])]
    .slice(0, SIBLINGS)
    .filter(
      (child) => child !== element && !skip.includes(child) && !child.matches('script, style, link, meta'),
    )
  const page = { x: -scrollX, y: -scrollY, w: viewSize().w, h: documentHeight() }
  const boxes = [page, ...siblings.map(viewBox).filter(hasArea)]
  return {
    xs: boxes.flatMap(({ x, w }) => [x, x + w / 2, x + w]),
    ys: boxes.flatMap(({ y, h }) => [y, y + h / 2, y + h]),
  }
}
