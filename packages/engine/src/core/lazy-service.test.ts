/*
 * Checks that LazyService retries after a failed load, shares one loaded service between uses, and
 * stops quietly.
 */
import { expect, test, vi } from 'vitest'
import { LazyService } from './lazy-service'

test('a service that failed to load is loaded by the next use, and its failure disturbs no stop', async () => {
  const stop = vi.fn(async () => {})
  const load = vi.fn(async () => ({ stop })).mockRejectedValueOnce(new Error('disk full'))
  const service = new LazyService(load)
  await expect(service.get()).rejects.toThrow('disk full')
  expect(await service.get()).toBe(await service.get())
  expect(load).toHaveBeenCalledTimes(2)
  await service.stop()
  expect(stop).toHaveBeenCalledOnce()

  const failing = new LazyService(() => Promise.reject(new Error('disk full')))
  // `get` must run before `stop`, or it would reject with Stopped; attaching the expectation now
  // keeps the rejection handled.
  const used = expect(failing.get()).rejects.toThrow('disk full')
  await failing.stop()
  await used
})
