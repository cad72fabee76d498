/*
 * Checks the limits of `runInput` and that `runKey` gives equal runs the same text.
 */
import { expect, test } from 'vitest'
import { runInput, runKey } from './run-input'

const RUN = { argv: ['node', 'a.js'], env: ['shop.API_KEY', 'mail.username', 'mail.password'] }

test('a run keeps only what it knows', () => {
  // The strict comparison also fails for members that are present but undefined, so an absent
  // `cwd` must stay absent.
  expect(runInput({ ...RUN, other: 1 })).toStrictEqual(RUN)
  expect(runInput({ ...RUN, cwd: '..', timeoutSec: 3600 })).toEqual({ ...RUN, cwd: '..', timeoutSec: 3600 })
})

// Each case replaces one member of a valid run. Two entries collide when they fill one variable:
// `a.VAULT_PASSWORD` and `b.password` both become `VAULT_PASSWORD`.
test.each([
  { argv: [] },
  { argv: [''] },
  { argv: Array(101).fill('a') },
  { argv: ['a', 'b'.repeat(4097)] },
  { argv: ['a', 'b\0'] },
  { env: [] },
  { env: ['a.username', 'b.username'] },
  { env: ['a.VAULT_PASSWORD', 'b.password'] },
  { env: ['a.API_KEY', 'b.API_KEY'] },
  { env: ['a.totp'] },
  { env: ['A.KEY'] },
  { cwd: null },
  { cwd: 'a\0' },
  { timeoutSec: 0 },
  { timeoutSec: 1.5 },
  { timeoutSec: 3601 },
])('wrong input %# is no run', (wrong) => {
  expect(runInput({ ...RUN, ...wrong })).toBeNull()
  expect(runKey({ ...RUN, ...wrong })).toBe('')
})

test('the key of a run ignores the order of its members and its time limit', () => {
  // The order within `env` still counts.
  expect(runKey({ timeoutSec: 5, env: ['a.B'], argv: ['x'] })).toBe('{"argv":["x"],"env":["a.B"],"cwd":null}')
})
