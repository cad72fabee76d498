/*
 * Runs keepTokenFresh on a fake clock that starts at 0, recording when it asks for a token and
 * which tokens it hands on.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { keepTokenFresh } from './token-refresh'

const MINUTE = 60_000

test('a token is renewed a minute ahead, again after a failure, and never after the end', async () => {
  vi.useFakeTimers({ now: 0 })
  onTestFinished(() => void vi.useRealTimers())
  const asked: number[] = []
  const given: string[] = []
  const relayToken = async () => {
    if (asked.push(Date.now()) === 1) throw new Error('offline')
    return { relayToken: 'next', expiresAt: Number.MAX_SAFE_INTEGER }
  }
  const cancel = keepTokenFresh({ relayToken }, { relayToken: 'first', expiresAt: 10 * MINUTE }, (token) =>
    given.push(token),
  )
  await vi.advanceTimersByTimeAsync(60 * MINUTE)
  // 10 - 1 = 9 minutes. The failure counts as expiring at 75 s, by then long past, so the minimum
  // wait of 5 s applies.
  expect([asked, given]).toEqual([[9 * MINUTE, 9 * MINUTE + 5000], ['next']])
  cancel()
  expect(vi.getTimerCount()).toBe(0)
})
