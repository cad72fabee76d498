import { expect, test } from 'vitest'
import { type Known, meet, NOTHING_KNOWN } from './use-arrivals'

const steps = (known: Known, ids: string[]) => ids.map((id) => known.steps.get(id))

test('only what comes after the list had loaded arrives, one step after another', () => {
  const loading = meet(NOTHING_KNOWN, ['a'], false)
  const loaded = meet(loading, ['a', 'b'], true)
  const grown = meet(loaded, ['x', 'a', 'b', 'y'], true)
  expect(steps(loaded, ['a', 'b'])).toEqual([null, null])
  expect(steps(grown, ['x', 'a', 'b', 'y'])).toEqual([0, null, null, 1])
})

test('an item that was filtered out and comes back has not arrived again', () => {
  const all = meet(NOTHING_KNOWN, ['a', 'b'], true)
  expect(steps(meet(meet(all, ['a'], true), ['a', 'b'], true), ['b'])).toEqual([null])
})

test('a page of older items is no arrival', () => {
  const older = Array.from({ length: 50 }, (_, index) => `old ${index}`)
  const paged = meet(meet(NOTHING_KNOWN, ['a'], true), [...older, 'a'], true)
  expect(new Set(paged.steps.values())).toEqual(new Set([null]))
})

test('nothing new gives the same value back, so that a render can settle', () => {
  const known = meet(NOTHING_KNOWN, ['a'], true)
  expect(meet(known, ['a'], true)).toBe(known)
})
