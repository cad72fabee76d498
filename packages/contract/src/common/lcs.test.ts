/*
 * Checks the index pairs on short texts, then on lists too long for one table.
 */
import { expect, test } from 'vitest'
import { lcs } from './lcs'

// In the first row "b" and "c" tie; the walk then advances in the first list, giving 2:1 rather
// than 1:2.
test.each([
  ['abcd', 'acbd', '0:0 2:1 3:3'],
  ['xaby', 'ab', '1:0 2:1'],
  ['aa', 'a', '0:0'],
  ['ab', '', ''],
])('%s and %s', (a, b, pairs) => {
  expect(
    lcs([...a], [...b])
      .map((pair) => pair.join(':'))
      .join(' '),
  ).toBe(pairs)
})

const LONG = Array.from({ length: 100_000 }, (_, n) => String(n))

// A full table would need about 10,000,000,000 cells. Dropping unshared entries settles the first
// row, splitting the lists the second.
test.each([
  ['both ends changed', ['x', ...LONG.slice(1, -1), 'y'], 2],
  ['the first moved to the end', [...LONG.slice(1), '0'], 1],
])('a very long list with %s needs no table of its size', (_, changed, lost) => {
  const pairs = lcs(LONG, changed)
  expect(pairs.length).toBe(LONG.length - lost)
  expect(pairs.every(([i, j]) => LONG[i] === changed[j])).toBe(true)
})
