// Replaces "vh" lengths by pixels. If a frame is as high as its page, a section of "100vh" would make both grow without
// end.

import { DESIGN_VIEW_HEIGHT } from '@pelmoria/contract'
import { all } from './elements'

/** Strings and URLs are matched first, so that nothing inside them counts as a length. */
const VIEW_LENGTH =
  /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|url\([^)]*\)|(?<![\w.-])(-?\d*\.?\d+)[sdl]?v(h|min|max)\b/gi

/** The side of the view that a unit refers to. */
const viewSide = (unit: string): number => {
  if (unit === 'h') return DESIGN_VIEW_HEIGHT
  return (unit === 'min' ? Math.min : Math.max)(innerWidth, DESIGN_VIEW_HEIGHT)
}

/** Converts the lengths in a CSS value that depend on the view's height to pixels. */
export const inPixels = (value: string): string =>
  value.replace(VIEW_LENGTH, (whole, count?: string, unit = '') =>
    count ? `${(Number(count) * viewSide(unit.toLowerCase())) / 100}px` : whole,
  )

/** Converts lengths that depend on the view's height to pixels. Returns whether there were any. */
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

/** The original `style` attributes of elements whose style was changed here. */
export const writtenStyles = new WeakMap<Element, string>()

/** The number of rules that a sheet had when it was last processed. */
const fixedSheets = new WeakMap<CSSStyleSheet, number>()

const fixSheet = (sheet: CSSStyleSheet) => {
  const link = sheet.ownerNode
  if (link instanceof HTMLLinkElement && link.crossOrigin === null && sheet.href?.startsWith('https:')) {
    // Rules from another origin can be read only if the sheet was requested with `crossOrigin`. So load a copy that
    // way; it overrides the original.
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
    // The browser does not let a page read the rules of another site's stylesheet.
  }
}

/** Replaces every length that depends on the view's height by pixels. Fast when nothing is new. */
export const fixViewUnits = () => {
  for (const sheet of [...document.styleSheets, ...document.adoptedStyleSheets]) fixSheet(sheet)
  for (const element of all('[style*="vh" i], [style*="vmin" i], [style*="vmax" i]')) {
    const written = element.getAttribute('style') ?? ''
    if (fixDeclarations(element.style)) writtenStyles.set(element, written)
  }
  // An older form of "100vh" is "height: 100%" on every element from the root down.
  const root = document.documentElement
  if (String(root.computedStyleMap?.().get('height')) === '100%') {
    root.style.setProperty('height', `${DESIGN_VIEW_HEIGHT}px`, 'important')
  }
  showScrolledBody()
}

/**
 * If both html and body set an overflow, such as "overflow-x: hidden", the body scrolls separately, and only one screen
 * of it is visible.
 */
const showScrolledBody = () => {
  const { body, documentElement } = document
  if (!body || body.scrollHeight <= body.clientHeight) return
  const scrolls = /auto|scroll/.test(getComputedStyle(body).overflowY)
  if (scrolls && getComputedStyle(documentElement).overflow !== 'visible')
    body.style.setProperty('overflow', 'visible', 'important')
}
