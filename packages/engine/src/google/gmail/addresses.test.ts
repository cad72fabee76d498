/*
 * Checks which addresses are found in a header, and that long malformed headers are parsed
 * quickly.
 */
import { expect, test } from 'vitest'
import { addressesOf, addressOf } from './addresses'
import { buildMime } from './mime'

test('names and comments neither split a list nor pass for an address', () =>
  expect(addressesOf('"Kim \\"M\\", <x@y.kr>" <a@x.kr>, b@x.kr (Lee, c@x.kr), A@x.kr')).toEqual([
    'a@x.kr',
    'b@x.kr',
  ]))

test('an address in a name is not the sender', () =>
  expect(['"<me@x.kr>" <A@x.kr>', 'me@x.kr (Kim) <a@x.kr>', 'Team: a@x.kr;'].map(addressOf)).toEqual(
    Array(3).fill('a@x.kr'),
  ))

// With quadratic patterns each of these takes minutes.
test.each([
  ['<', '@'],
  ['"', '\\"'],
  ['(', '\\('],
])('a header of "%s" and many "%s" does not hold the engine up', (opening, piece) => {
  // The opening sign is never closed, so a pattern that searched for its partner again from each
  // piece would do quadratic work.
  const to = `a@x.kr, ${opening}${piece.repeat(300_000)}`
  expect(addressesOf(to)[0]).toBe('a@x.kr')
  expect(buildMime({ to, subject: '', body: '' }, 'me@x.kr').length).toBeGreaterThan(to.length)
})
