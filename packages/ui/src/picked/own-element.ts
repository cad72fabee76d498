// Finding and describing an element of the application's own window.
import { isSecretField, markupWithoutSecrets, type PickedElement } from '@pelmoria/contract'
import { cut, SELF_URL } from './picked-element'

/** Marks the overlay. Elements inside it cannot be picked. */
export const OWN = 'data-pmx-self-pick'

const STEPS_MAX = 5
const TEXT_MAX = 200
const HTML_MAX = 600

/**
 * The browser lists the elements from the topmost down, so the first one outside the overlay is
 * what the person sees beneath it.
 */
export const elementAt = (x: number, y: number): Element | undefined =>
  document.elementsFromPoint(x, y).find((element) => !element.closest(`[${OWN}]`))

export const selectorStep = (element: Element): string => {
  const testId = element.getAttribute('data-testid')
  const label = element.getAttribute('aria-label')
  // Skips class names such as `hover:bg-selected` or `text-[36px]/11`, whose punctuation would
  // need escaping in a selector.
  const names = [...element.classList].filter((name) => /^[a-z][a-z\d-]*$/i.test(name)).slice(0, 2)
  return [
    element.tagName.toLowerCase(),
    element.id && `#${element.id}`,
    testId && `[data-testid="${testId}"]`,
    label && `[aria-label="${label.slice(0, 40)}"]`,
    ...names.map((name) => `.${name}`),
  ].join('')
}

const selectorOf = (element: Element): string => {
  const steps: string[] = []
  let node: Element | null = element
  // After five steps the path ends without reaching the body, so the selector of a deeply nested
  // element may match others as well.
  for (; node && node !== document.body && steps.length < STEPS_MAX; node = node.parentElement) {
    steps.unshift(selectorStep(node))
  }
  return steps.join(' > ')
}

/**
 * Clips the element's box to the window, with at least 1 pixel each way. From left -20 to right
 * 100, x is 0 and width 100.
 */
export const visiblePart = (element: Element) => {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  const [x, y] = [Math.max(0, left), Math.max(0, top)]
  const width = Math.max(1, Math.min(innerWidth, right) - x)
  return { x, y, width, height: Math.max(1, Math.min(innerHeight, bottom) - y) }
}

export const describeElement = (element: Element): Omit<PickedElement, 'image'> => {
  // biome-ignore lint/performance/useDomNodeTextContent: the rendered text comes first
  const rendered = element instanceof HTMLElement && element.innerText
  // A secret field yields no text. Elements without rendered text, such as SVG ones, which are no
  // HTMLElement, fall back to textContent.
  const words = isSecretField(element) ? '' : rendered || element.textContent || ''
  return {
    url: SELF_URL,
    title: document.title,
    tag: element.tagName.toLowerCase(),
    selector: selectorOf(element),
    text: words.replace(/\s+/g, ' ').trim().slice(0, TEXT_MAX),
    html: cut(markupWithoutSecrets(element, isSecretField), HTML_MAX),
  }
}
