import type { Rect } from './place-bubble'

export const boxOf = (element: Element): Rect => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { left, top, width, height }
}

/** Also true for an element that is scrolled out of view, but false for a chat that is hidden behind a tool. */
const visible = (element: Element): boolean => {
  const { width, height } = boxOf(element)
  return width > 0 && height > 0 && element.checkVisibility({ visibilityProperty: true })
}

export const guideTargets = (target: string): Element[] =>
  [...document.querySelectorAll(`[data-guide="${target}"]`)].filter(visible)

export const findGuideTarget = (target: string): Element | undefined => guideTargets(target)[0]

export const same = (a: Rect | undefined, b: Rect | undefined): boolean =>
  a === b ||
  (a !== undefined &&
    b !== undefined &&
    a.left === b.left &&
    a.top === b.top &&
    a.width === b.width &&
    a.height === b.height)
