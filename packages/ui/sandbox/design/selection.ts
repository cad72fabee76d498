/*
 * Reduces a list of elements to the outermost ones with a valid offset, in order of first
 * appearance and up to a limit.
 */
import { DESIGN_PAGE_LIMITS } from '@pelmoria/contract'
import { type Marked, offsetOf } from './elements'

export interface Selected {
  element: Marked
  at: number
}

/** Removes duplicates, null, and elements that are inside another one of the list. */
export const outermostElements = (list: (Marked | null)[]): Selected[] => {
  const offsets = new Map<Element, Selected>()
  for (const element of list) {
    const at = element && offsetOf(element)
    if (element && at !== null) offsets.set(element, { element, at })
  }
  // Checks all ancestors, so a listed `ul` also drops a `b` inside an unlisted `li`.
  const isInside = ({ parentElement }: Element): boolean =>
    parentElement !== null && (offsets.has(parentElement) || isInside(parentElement))
  return [...offsets.values()]
    .filter(({ element }) => !isInside(element))
    .slice(0, DESIGN_PAGE_LIMITS.elements)
}
