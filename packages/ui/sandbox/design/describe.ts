// Describes a picked element, a region or a selected element for the host.

import {
  AT_ATTR,
  DESIGN_PAGE_LIMITS as LIMITS,
  type PageBox,
  type SelectionItem,
  STYLE_KEYS,
} from '@pelmoria/contract'
import {
  all,
  liesInside,
  type Marked,
  offsetOf,
  onlyText,
  onPage,
  rounded,
  shownText,
  viewBox,
} from './elements'
import { postToHost } from './host'
import { translateOf } from './placement'
import { writtenStyles } from './view-units'

const SELECTOR_STEPS = 8
const REGION_WORDS = 40
const WORD_LENGTH = 80

const oneLine = (text: string) => text.trim().replace(/\s+/g, ' ')
const tagOf = (element: Element) => element.tagName.toLowerCase()

const selectorOf = (element: Element): string => {
  const steps: string[] = []
  let step: Element | null = element
  while (step && step !== document.body && steps.length < SELECTOR_STEPS) {
    // Not `step.id`: in a form, a field named "id" replaces that property.
    const id = step.getAttribute('id')
    if (id) return [`#${CSS.escape(id)}`, ...steps].join(' > ')
    const { tagName } = step
    const siblings = [...(step.parentElement?.children ?? [])].filter((child) => child.tagName === tagName)
    steps.unshift(tagOf(step) + (siblings.length > 1 ? `:nth-of-type(${siblings.indexOf(step) + 1})` : ''))
    step = step.parentElement
  }
  return steps.join(' > ')
}

/** Inlined pictures are long data URLs, which would use up the whole length limit. */
const PICTURE_DATA = /(data:[\w/+.-]+;base64,)[\w/+=]{100,}/g

/** The element's HTML without the element offsets, and with its original styles. */
const htmlOf = (element: Element): string => {
  const withDescendants = (top: Element) => [top, ...top.querySelectorAll('*')]
  const copy = document.implementation.createHTMLDocument().importNode(element, true)
  const originals = withDescendants(element)
  for (const [index, part] of withDescendants(copy).entries()) {
    part.removeAttribute(AT_ATTR)
    const style = writtenStyles.get(originals[index] ?? part)
    if (style) part.setAttribute('style', style)
  }
  return copy.outerHTML.replace(PICTURE_DATA, '$1…')
}

export const reportPicked = (element: Element) =>
  postToHost({
    type: 'picked',
    at: offsetOf(element),
    tag: tagOf(element),
    selector: selectorOf(element),
    text: oneLine(shownText(element)).slice(0, LIMITS.pickedText),
    html: htmlOf(element).slice(0, LIMITS.pickedHtml),
  })

export const reportRegion = (region: PageBox) => {
  const words = all('body :not(script, style, aside)')
    .filter((element) => onlyText(element) && liesInside(element, region))
    .map((element) => oneLine(element.textContent ?? '').slice(0, WORD_LENGTH))
    .filter(Boolean)
    .slice(0, REGION_WORDS)
  const text = words.join(' | ').slice(0, LIMITS.regionText)
  postToHost({ type: 'region', ...rounded(onPage(region)), text, count: words.length })
}

/** Describes a selected element for the host. */
export const info = (element: Marked, at: number): SelectionItem => {
  const box = onPage(viewBox(element))
  const computed = getComputedStyle(element)
  const { fontWeight, fontStyle, textAlign, lineHeight, letterSpacing, color } = computed
  const fontSize = Number.parseFloat(computed.fontSize)
  const translate = translateOf(element)
  /** By how much padding and border enlarge the drawn box beyond its CSS size. */
  const excess = (drawn: number, set: string) => Math.max(0, drawn - Number.parseFloat(set) || 0)
  const inline = STYLE_KEYS.map((key) => [key, element.style.getPropertyValue(key)])
  return {
    at,
    ...box,
    tx: translate.x,
    ty: translate.y,
    dw: excess(box.w, computed.width),
    dh: excess(box.h, computed.height),
    tag: tagOf(element),
    text: onlyText(element),
    img: element instanceof HTMLImageElement,
    style: { fontSize, fontWeight, fontStyle, textAlign, lineHeight, letterSpacing, color },
    inline: Object.fromEntries(inline.filter(([, value]) => value)),
  }
}
