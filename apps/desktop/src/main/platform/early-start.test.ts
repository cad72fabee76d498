/*
 * Two `EarlyStart` objects share one data folder, so the second finds the lock taken, and its data
 * waits until the first passes a handler to `takeLock`.
 */
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, test, vi } from 'vitest'
import { EarlyStart } from './early-start'

test('what happens before the application is loaded reaches it afterwards', async () => {
  const folder = tempFolder()
  const start = () => new EarlyStart(folder, { PELMORIA_BROWSER: '/missing' })
  const first = start()
  expect(await first.run({ version: '1' }, true)).toBe(true)
  expect(await start().run({ version: '2' }, true)).toBe(false)

  const onSecond = vi.fn()
  const lock = await first.takeLock({ version: '1' }, onSecond)
  expect(onSecond).toHaveBeenCalledExactlyOnceWith({ version: '2' })
  // `run` has resolved with true all the same; the launch error surfaces only here.
  await expect(first.launcher.launch(true)).rejects.toThrow('/missing')
  await lock?.release()
})
