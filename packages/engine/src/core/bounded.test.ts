/*
 * Ends a wait in each of three ways, by result, time limit and abort, and checks that the timer
 * and the abort listener are gone each time.
 */
import { getEventListeners } from 'node:events'
import { afterEach, expect, test, vi } from 'vitest'
import { bounded, Stopped, TimedOut } from './bounded'

afterEach(() => {
  vi.useRealTimers()
})

test.each([
  ['is done', Promise.resolve(1), () => {}, 1],
  ['takes too long', new Promise(() => {}), () => vi.advanceTimersByTime(1000), new TimedOut()],
  ['is called off', new Promise(() => {}), (stop: AbortController) => stop.abort(), new Stopped()],
])('a wait that %s leaves nothing behind', async (_, promise, happen, outcome) => {
  // Comes before `bounded`, because the system clock looks up the global `setTimeout` when it is
  // called.
  vi.useFakeTimers()
  const stop = new AbortController()
  const wait = bounded(promise, { signal: stop.signal, ms: 1000 }).catch((error) => error)
  happen(stop)
  expect(await wait).toEqual(outcome)
  expect([vi.getTimerCount(), getEventListeners(stop.signal, 'abort').length]).toEqual([0, 0])
})
