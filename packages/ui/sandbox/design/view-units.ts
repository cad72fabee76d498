// In a frame that grows with its page, a section as high as the view would grow with the frame, without end.

import { DESIGN_VIEW_HEIGHT } from '@pelmoria/contract'
import { all } from './elements'

/** Strings and addresses are matched first, so that nothing inside them counts as a length. */
const VIEW_LENGTH =
  /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|url\([^)]*\)|(?<![\w.-])(-?\d*\.?\d+)[sdl]?v(h|min|max)\b/gi

/** The side of the view that a unit measures. */
const viewSide = (unit: string): number => {
  if (unit === 'h') return DESIGN_VIEW_HEIGHT
  return (unit === 'min' ? Math.min : Math.max)(innerWidth, DESIGN_VIEW_HEIGHT)
}

/** Writes the lengths that follow the view's height in a CSS value as pixels. */
export const inPixels = (value: string): string =>
  value.replace(VIEW_LENGTH, (whole, count?: string, unit = '') =>
    count ? `${(Number(count) * viewSide(unit.toLowerCase())) / 100}px` : whole,
  )

const fixDeclarations = (style: CSSStyleDeclaration): boolean => {
  if (!/v(h|min|max)/i.test(style.cssText)) return false
  const changes = [...style].filter(
    (name) => inPixels(style.getPropertyValue(name)) !== style.getPropertyValue(name),
  )
  for (const name of changes) {
    style.setProperty(name, inPixels(style.getPropertyValue(name)), style.getPropertyPriority(name))
  }
  return changes.length > 0
}

const fixRules = (rules: CSSRuleList) => {
  for (const rule of rules) {
    const { style, cssRules } = rule as Partial<CSSStyleRule>
    if (style) fixDeclarations(style)
    if (cssRules) fixRules(cssRules)
  }
}

/** The style attributes as the design wrote them, for those that were changed here. */
export const writtenStyles = new WeakMap<Element, string>()

/** How many rules a sheet had when it was fixed. */
const fixedSheets = new WeakMap<CSSStyleSheet, number>()

const fixSheet = (sheet: CSSStyleSheet) => {
  const link = sheet.ownerNode
  if (link instanceof HTMLLinkElement && link.crossOrigin === null && sheet.href?.startsWith('https:')) {
    // Another site's rules can be read only when they were asked for this way. The copy overrides the original.
    if (!fixedSheets.has(sheet)) {
      link.after(Object.assign(link.cloneNode() as HTMLLinkElement, { crossOrigin: 'anonymous' }))
    }
    fixedSheets.set(sheet, 0)
    return
  }
  try {
    if (fixedSheets.get(sheet) === sheet.cssRules.length) return
    fixedSheets.set(sheet, sheet.cssRules.length)
    fixRules(sheet.cssRules)
  } catch {
    // The site does not let its rules be read.
  }
}

/** Makes every length that follows the view's height a fixed one. Cheap when nothing is new. */
export const fixViewUnits = () => {
  for (const sheet of [...document.styleSheets, ...document.adoptedStyleSheets]) fixSheet(sheet)
  for (const element of all('[style*="vh" i], [style*="vmin" i], [style*="vmax" i]')) {
    const written = element.getAttribute('style') ?? ''
    if (fixDeclarations(element.style)) writtenStyles.set(element, written)
  }
  // The older way to say "100vh" is a chain of "height: 100%" from the root down.
  const root = document.documentElement
  if (String(root.computedStyleMap?.().get('height')) === '100%') {
    root.style.setProperty('height', `${DESIGN_VIEW_HEIGHT}px`, 'important')
  }
  showScrolledBody()
}

/** With an overflow on both, such as "overflow-x: hidden", the body scrolls by itself, and only one view of it shows. */
const showScrolledBody = () => {
  const { body, documentElement } = document
  if (!body || body.scrollHeight <= body.clientHeight) return
  const scrolls = /auto|scroll/.test(getComputedStyle(body).overflowY)
  if (scrolls && getComputedStyle(documentElement).overflow !== 'visible')
    body.style.setProperty('overflow', 'visible', 'important')
}
