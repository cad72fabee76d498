import type { Marked, Point } from './elements'

/** Parses a computed `translate`, which may contain percentages of the element's size: "-50% calc(-50% + 10px)". */
export const parseTranslate = (value: string, width: number, height: number): Point => {
  const [x = '', y = ''] = value.match(/calc\([^)]*\)|\S+/g) ?? []
  const pixels = (part: string, size: number) =>
    [...part.replaceAll(' ', '').matchAll(/([+-]?[\d.]+(?:e[+-]?\d+)?)(px|%)/g)].reduce(
      (sum, [, count, unit]) => sum + (unit === '%' ? (Number(count) * size) / 100 : Number(count)),
      0,
    )
  return { x: pixels(x, width), y: pixels(y, height) }
}

export const translateOf = (element: Marked): Point => {
  const { width, height } =
    element instanceof HTMLElement
      ? { width: element.offsetWidth, height: element.offsetHeight }
      : element.getBoundingClientRect()
  return parseTranslate(getComputedStyle(element).translate, width, height)
}

/** Sets styles without a CSS transition. With one, the element would lag behind the pointer and be measured halfway. */
const setStyle = (element: Marked, values: Record<string, string>) => {
  element.style.setProperty('transition', 'none', 'important')
  for (const [name, value] of Object.entries(values)) element.style.setProperty(name, value)
}

export const setTranslate = (element: Marked, x: number, y: number) =>
  setStyle(element, { translate: `${x}px ${y}px` })

export const setSize = (element: Marked, w: number, h: number) =>
  setStyle(element, {
    'box-sizing': 'border-box',
    width: `${Math.max(1, w)}px`,
    height: `${Math.max(1, h)}px`,
  })
