// Finds and measures the elements of a design.

import { AT_ATTR, DESIGN_PAGE_LIMITS, isElementOffset, type PageBox } from '@pelmoria/contract'

/** An element with a start tag in the design's file, which means that it can be edited. */
export type Marked = HTMLElement | SVGElement

export interface Point {
  x: number
  y: number
}

export const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]

/** Where the element's start tag begins in the design's file. */
export const offsetOf = (element: Element): number | null => {
  const written = element.getAttribute(AT_ATTR) ?? ''
  return /^\d+$/.test(written) && isElementOffset(Number(written)) ? Number(written) : null
}

export const offsetsIn = (list: unknown[]): number[] =>
  list.filter(isElementOffset).slice(0, DESIGN_PAGE_LIMITS.elements)

export const markedAt = (at: number) => document.querySelector<Marked>(`[${AT_ATTR}="${at}"]`)

export const allMarked = (): Marked[] => all(`[${AT_ATTR}]`)

export const targetOf = ({ target }: Event): Element | null => (target instanceof Element ? target : null)

export const nearestMarked = (event: Event) => targetOf(event)?.closest<Marked>(`[${AT_ATTR}]`) ?? null

/** Whether the element contains some text and no other elements. */
export const onlyText = ({ childNodes }: Element): boolean =>
  childNodes.length > 0 && [...childNodes].every((node) => node.nodeType === node.TEXT_NODE)

export const shownText = (element: Element): string =>
  // biome-ignore lint/performance/useDomNodeTextContent: the words as the person sees them
  (element as HTMLElement).innerText || element.textContent || ''

/** The element's box in the visible area. */
export const viewBox = (element: Element): PageBox => {
  const { x, y, width, height } = element.getBoundingClientRect()
  return { x, y, w: width, h: height }
}

/** Converts a box from the visible area to the document. */
export const onPage = (box: PageBox): PageBox => ({ ...box, x: box.x + scrollX, y: box.y + scrollY })

export const rounded = ({ x, y, w, h }: PageBox): PageBox => ({
  x: Math.round(x),
  y: Math.round(y),
  w: Math.round(w),
  h: Math.round(h),
})

export const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX, y: clientY })

export const distance = (a: Point, b: Point) => Math.abs(a.x - b.x) + Math.abs(a.y - b.y)

export const boxBetween = (a: Point, b: Point): PageBox => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  w: Math.abs(a.x - b.x),
  h: Math.abs(a.y - b.y),
})

export const hasArea = ({ w, h }: PageBox) => w >= 1 && h >= 1

export const liesInside = (element: Element, { x, y, w, h }: PageBox): boolean => {
  const box = viewBox(element)
  return hasArea(box) && box.x >= x && box.y >= y && box.x + box.w <= x + w && box.y + box.h <= y + h
}

/** Size of the visible area without scroll bars. */
export const viewSize = () => {
  const { clientWidth, clientHeight } = document.scrollingElement ?? document.documentElement
  return { w: clientWidth, h: clientHeight }
}

export const documentHeight = () =>
  Math.ceil(Math.max(document.documentElement.scrollHeight, document.body?.scrollHeight ?? 0))

/** Whether the element covers nearly the whole visible area. A press on it usually means the empty space. */
export const isBackdrop = (element: Element): boolean => {
  const [box, view] = [viewBox(element), viewSize()]
  return box.w * box.h >= 0.9 * view.w * view.h
}

/** Hides an event from the design's own listeners, and prevents the browser's default action. */
export const swallow = (event: Event) => {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * Keeps receiving pointer events outside the frame. Do not use it for a simple press: its click would get another
 * target.
 */
export const capturePointer = ({ pointerId, isTrusted }: PointerEvent) => {
  if (isTrusted) document.documentElement.setPointerCapture(pointerId)
}
