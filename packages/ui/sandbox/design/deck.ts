// Features of slides: build steps, speaker notes and shared elements.

import {
  clamp,
  fields,
  DESIGN_PAGE_LIMITS as LIMITS,
  MAX_SLIDE_NOTES,
  type MorphRect,
} from '@pelmoria/contract'
import { all, rounded, shownText, viewBox } from './elements'
import { postToHost } from './host'

const stepOf = (element: Element): number =>
  clamp(Number.parseInt(element.getAttribute('data-step') ?? '', 10) || 0, 0, LIMITS.steps)

export const showSteps = (step: number) => {
  for (const element of all('[data-step]')) {
    element.toggleAttribute('data-pmx-hidden', stepOf(element) > Math.max(step, 0))
  }
}

/** Reports the slide's build steps and speaker notes to the host. */
export const reportDeck = () =>
  postToHost({
    type: 'deck',
    steps: all('[data-step]').reduce((most, element) => Math.max(most, stepOf(element)), 0),
    notes: all('aside[data-notes]').map(shownText).join('\n').trim().slice(0, MAX_SLIDE_NOTES),
  })

/** The first element for each `data-morph` id. */
const sharedElements = (): Map<string, HTMLElement> => {
  const found = new Map<string, HTMLElement>()
  for (const element of all('[data-morph]')) {
    const id = element.getAttribute('data-morph')
    if (id && !found.has(id)) found.set(id, element)
  }
  return found
}

/** Reports the boxes of the `data-morph` elements. The next slide animates its own elements from there. */
export const reportMorphs = () => {
  const items = [...sharedElements()]
    .slice(0, LIMITS.morphs)
    .map(([id, element]): MorphRect => ({ id: id.slice(0, LIMITS.morphId), ...rounded(viewBox(element)) }))
  if (items.length > 0) postToHost({ type: 'morph', items })
}

/** Animates each shared element from its box on the previous slide to its own. */
export const morphFrom = (from: unknown[], ms: number) => {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const elements = sharedElements()
  for (const entry of from.slice(0, LIMITS.morphs)) {
    const { id, x, y, w, h } = fields(entry) as unknown as MorphRect
    const element = elements.get(id)
    const box = element && viewBox(element)
    if (!element || !box?.w || !box.h) continue
    const transform = `translate(${x - box.x}px, ${y - box.y}px) scale(${w / box.w}, ${h / box.h})`
    element.animate(
      { transformOrigin: ['0 0', '0 0'], transform: [transform, 'none'] },
      { duration: clamp(ms, 0, 2000), easing: 'cubic-bezier(.2,.7,.2,1)' },
    )
  }
}
