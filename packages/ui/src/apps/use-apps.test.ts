/*
 * Checks which apps count as installed for each kind of list, and when the cache asks the engine
 * again. Fake timers move the clock, and counting `call` shows how often the engine was asked.
 */
import type { AppEntry, EngineClient } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { appShown, appsCache, FRESH_MS, RETRY_MS } from './use-apps'

const tax: AppEntry = { id: 'tax', name: '', description: '', needs: [], installed: true }

// "meeting" shows even where the list omits it, but an entry with `installed: false` hides it,
// since `??` falls back only on a missing value.
test.each([
  [undefined, 'meeting', false],
  ['old', 'image', true],
  ['old', 'tax', false],
  [[tax], 'tax', true],
  [[tax], 'image', false],
  [[tax], 'meeting', true],
  [[{ ...tax, id: 'meeting', installed: false }], 'meeting', false],
] as const)('with the list %j, %s shows: %s', (apps, id, shown) => {
  expect(appShown(apps, id)).toBe(shown)
})

const setUp = () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const call = vi.fn(async () => ({ apps: [tax] }))
  return { call, ...appsCache({ call, onEvent: () => () => {} } as EngineClient) }
}

// The third subscriber comes at 29,999 ms, just within the limit. Once all have left, the next one
// asks again, however fresh the list is.
test('screens share one answer while it is fresh and someone has followed its changes', async () => {
  const { call, subscribe } = setUp()
  const leave = [subscribe(vi.fn()), subscribe(vi.fn())]
  await vi.advanceTimersByTimeAsync(FRESH_MS - 1)
  leave.push(subscribe(vi.fn()))
  expect(call).toHaveBeenCalledTimes(1)

  for (const unsubscribe of leave) unsubscribe()
  subscribe(vi.fn())
  expect(call).toHaveBeenCalledTimes(2)
})

// The first retry is due at 5,000 ms, so nothing is known at 4,999. The answer "old" then ends the
// retries, although another 15 seconds pass.
test('a failed call is repeated, until the engine turns out to be too old', async () => {
  const { call, subscribe, read } = setUp()
  call.mockRejectedValueOnce(new Error('line lost')).mockRejectedValueOnce({ code: 'pc_only' })
  subscribe(vi.fn())
  await vi.advanceTimersByTimeAsync(RETRY_MS - 1)
  expect(read()).toBeUndefined()
  await vi.advanceTimersByTimeAsync(3 * RETRY_MS)
  expect(read()).toBe('old')
  expect(call).toHaveBeenCalledTimes(2)
})
