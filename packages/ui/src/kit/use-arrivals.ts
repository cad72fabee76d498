import { useEffect, useState } from 'react'

/** Gives the step of an item that has just arrived, null for one that was there. */
type Arrivals = (id: string) => number | null

/** More new items than this at once are a page of older ones or another list, not arrivals. */
const MOST_AT_ONCE = 8
/** By then the last item of the longest batch has dropped in; drawn again later, it stands still. */
const SETTLED_MS = 1000

export type Known = { loaded: boolean; steps: ReadonlyMap<string, number | null> }

export const NOTHING_KNOWN: Known = { loaded: false, steps: new Map() }

/** What is known once `ids` are shown. The same value comes back when nothing is new. */
export const meet = (known: Known, ids: readonly string[], loaded: boolean): Known => {
  const fresh = ids.filter((id) => !known.steps.has(id))
  if (fresh.length === 0 && known.loaded === loaded) return known
  const arrive = known.loaded && loaded && fresh.length <= MOST_AT_ONCE
  const steps = new Map(known.steps)
  fresh.forEach((id, step) => {
    steps.set(id, arrive ? step : null)
  })
  return { loaded, steps }
}

const settle = (known: Known): Known => ({
  ...known,
  steps: new Map([...known.steps.keys()].map((id) => [id, null])),
})

/** Follows a list in display order and tells its new items from those that were there when it had loaded. */
export const useArrivals = (ids: readonly string[], { loaded = true } = {}): Arrivals => {
  const [seen, setKnown] = useState(NOTHING_KNOWN)
  const known = meet(seen, ids, loaded)
  if (known !== seen) setKnown(known)

  useEffect(() => {
    if (![...known.steps.values()].some((step) => step !== null)) return
    const timer = setTimeout(() => setKnown(settle), SETTLED_MS)
    return () => clearTimeout(timer)
  }, [known])

  return (id) => known.steps.get(id) ?? null
}
