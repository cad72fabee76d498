/*
 * Checks the online limit and the sort order of PCs against a fixed time, so that the sample ages
 * stay exact.
 */
import { expect, test } from 'vitest'
import { isOn, sortPcs } from './pc-row'

const NOW = Date.parse('2026-01-01T00:00:00Z')
const row = (id: string, secondsAgo: number | null, is_default = false) => ({
  id,
  is_default,
  last_seen_at: secondsAgo === null ? null : new Date(NOW - secondsAgo * 1000).toISOString(),
})

// The limit is exclusive: at 90 seconds, 90000 < 90000 is false.
test.each([
  [89, true],
  [90, false],
  [null, false],
])('a PC last seen %s seconds ago is on: %s', (ago, on) => {
  expect(isOn(row('a', ago), NOW)).toBe(on)
})

test('the main PC comes first, then the latest seen, and those never seen keep their order at the end', () => {
  // The main PC leads although it was last seen 9000 seconds ago.
  const rows = [
    row('never', null),
    row('off', 600),
    row('on', 40),
    row('never too', null),
    row('main', 9000, true),
    row('just now', 1),
  ]
  expect(sortPcs(rows).map(({ id }) => id)).toEqual(['main', 'just now', 'on', 'off', 'never', 'never too'])
})
