import { expect, test } from 'vitest'
import { type Known, NOTHING_KNOWN, withItems } from './use-arrivals'

const steps = (known: Known, ids: string[]) => ids.map((id) => known.steps.get(id))

test('only what comes after the list had loaded arrives, one step after another', () => {
  const loading = withItems(NOTHING_KNOWN, ['a'], false)
  const loaded = withItems(loading, ['a', 'b'], true)
  const grown = withItems(loaded, ['x', 'a', 'b', 'y'], true)
  expect(steps(loaded, ['a', 'b'])).toEqual([null, null])
  expect(steps(grown, ['x', 'a', 'b', 'y'])).toEqual([0, null, null, 1])
})

test('an item that was filtered out and comes back has not arrived again', () => {
  const all = withItems(NOTHING_KNOWN, ['a', 'b'], true)
  expect(steps(withItems(withItems(all, ['a'], true), ['a', 'b'], true), ['b'])).toEqual([null])
})

test('a page of older items is no arrival', () => {
  const older = Array.from({ length: 50 }, (_, index) => `old ${index}`)
  const paged = withItems(withItems(NOTHING_KNOWN, ['a'], true), [...older, 'a'], true)
  expect(new Set(paged.steps.values())).toEqual(new Set([null]))
})

test('nothing new gives the same value back, so that a render can settle', () => {
  const known = withItems(NOTHING_KNOWN, ['a'], true)
  expect(withItems(known, ['a'], true)).toBe(known)
})
