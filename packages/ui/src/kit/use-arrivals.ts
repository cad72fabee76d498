import { useState } from 'react'
import { useTimeout } from './use-timer'

/** Returns an item's position among those that have just arrived, null for an older item. */
type Arrivals = (id: string) => number | null

/** More new items at once are a page of older items or another list, not arrivals. */
const MAX_ARRIVALS = 8
/**
 * After this long, the items of a batch count as old, so that a redraw does not animate them again. Longer than any
 * arrival animation.
 */
const SETTLED_MS = 1000

export type Known = { loaded: boolean; steps: ReadonlyMap<string, number | null> }

export const NOTHING_KNOWN: Known = { loaded: false, steps: new Map() }

/** Adds the items on screen to the known ones. Returns the same object when nothing is new. */
export const withItems = (known: Known, ids: readonly string[], loaded: boolean): Known => {
  const fresh = ids.filter((id) => !known.steps.has(id))
  if (fresh.length === 0 && known.loaded === loaded) return known
  const arrive = known.loaded && loaded && fresh.length <= MAX_ARRIVALS
  const steps = new Map(known.steps)
  fresh.forEach((id, step) => {
    steps.set(id, arrive ? step : null)
  })
  return { loaded, steps }
}

/** All items count as old from now on. */
const withoutArrivals = (known: Known): Known => ({
  ...known,
  steps: new Map([...known.steps.keys()].map((id) => [id, null])),
})

/** Distinguishes items that arrive later from those that the list had when it loaded. `ids` are in display order. */
export const useArrivals = (ids: readonly string[], { loaded = true } = {}): Arrivals => {
  const [lastKnown, setKnown] = useState(NOTHING_KNOWN)
  const known = withItems(lastKnown, ids, loaded)
  if (known !== lastKnown) setKnown(known)

  const hasArrivals = [...known.steps.values()].some((step) => step !== null)
  useTimeout(() => setKnown(withoutArrivals), SETTLED_MS, hasArrivals && known)

  return (id) => known.steps.get(id) ?? null
}
