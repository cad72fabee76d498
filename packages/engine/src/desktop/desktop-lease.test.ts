/*
 * Checks the rules of the lease with a fake clock and a set of running turns that a test can
 * shorten. Holders are read from the recorded calls of the callback, so a further action by the
 * same holder adds no entry.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { DesktopLease, IDLE_MS } from './desktop-lease'

const setUp = () => {
  const turns = new Set(['a', 'b'])
  const clock = new FakeClock()
  const changed = vi.fn()
  const lease = new DesktopLease({ running: (key) => turns.has(key), changed, clock })
  return { lease, turns, clock, changed, holders: () => changed.mock.calls.flat() }
}

test('one conversation acts at a time, one action at a time, and only during its turn', () => {
  const { lease, holders } = setUp()
  // Only "a" and "b" have turns. The second "a" is refused because its first action has not ended,
  // and "b" because "a" holds the lease.
  expect(['c', 'a', 'a', 'b', 'c'].map((key) => lease.begin(key))).toEqual([
    'no-turn',
    null,
    'one-at-a-time',
    'busy',
    'no-turn',
  ])
  // Calls for "b" change nothing while "a" holds the lease. The end of the action by "a" does not
  // free it either, since that turn still runs.
  lease.end('b')
  lease.turnEnded('b')
  lease.end('a')
  expect(lease.begin('b')).toBe('busy')
  lease.turnEnded('a')
  expect(lease.begin('b')).toBeNull()
  expect(holders()).toEqual(['a', null, 'b'])
})

test('an idle holder loses the lease a minute after its last action, however long that took', async () => {
  const { lease, clock, holders } = setUp()
  lease.begin('a')
  lease.end('a')
  await clock.advance(IDLE_MS - 1)
  lease.begin('a')
  // No idle timer runs during an action, so twice the idle time passes without a release. The
  // minute starts again at `end`.
  await clock.advance(2 * IDLE_MS)
  lease.end('a')
  await clock.advance(IDLE_MS - 1)
  expect(holders()).toEqual(['a'])
  await clock.advance(1)
  expect(holders()).toEqual(['a', null])
})

test('a turn that ends during an action keeps the lease until that action ends', () => {
  const { lease, turns, clock } = setUp()
  lease.begin('a')
  turns.delete('a')
  lease.turnEnded('a')
  expect(lease.current).toBe('a')
  lease.end('a')
  // With the turn gone, `end` releases at once and leaves no timer waiting.
  expect([lease.current, clock.waiting]).toEqual([null, 0])
})

test('a band that fails does not lock the desktop', () => {
  const { lease, changed } = setUp()
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  changed.mockImplementation(() => {
    throw new Error('no window')
  })
  expect(lease.begin('a')).toBeNull()
  lease.end('a')
  lease.turnEnded('a')
  expect(lease.begin('b')).toBeNull()
  // The callback failed three times: "a" took the lease, "a" released it and "b" took it.
  expect(logged).toHaveBeenCalledTimes(3)
})
