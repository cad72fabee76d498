/*
 * Lets requests to a ConsentDesk time out on fake timers, to check how the wait is clamped and
 * that closing happens once.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { ConsentDesk } from './consent-desk'

test.for([
  [20_000, 20_000],
  [3_600_000, 300_000],
  [-5000, 1000],
] as const)('a request with %i ms left is refused after %i ms, and ends once', async ([left, waited]) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const events: string[] = []
  const desk = new ConsentDesk(({ type }) => events.push(type))
  const askedAt = Date.now()
  const answer = desk.ask({ id: 'r', label: '폰', code: '123456', expiresAt: askedAt + left })
  vi.runAllTimers()
  // An hour is cut to 300000 ms and a past expiry raised to 1000 ms; the late yes finds the entry
  // already deleted.
  expect([await answer, Date.now() - askedAt, desk.answer('r', true)]).toEqual([false, waited, false])
  expect(events).toEqual(['remote.pairing', 'remote.pairing.closed'])
})
