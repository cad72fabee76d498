/*
 * Takes one fake network drive through an outage and back, with a probe that stays open until the
 * test resolves it by hand.
 */
import { expect, test, vi } from 'vitest'
import { Drives } from './drives'

test('a drive that does not answer is asked once, holds nobody up, and tells when it is back', async () => {
  const answers: (() => void)[] = []
  const look = vi.fn(() => new Promise<void>((resolve) => answers.push(resolve)))
  const drives = new Drives((folder) => (folder.startsWith('/nas/') ? '/nas' : null), look, 20, 10_000)
  const back = vi.fn()
  const work = vi.fn()
  expect(await drives.isReachable('/home/a')).toBe(true)
  expect(await Promise.all(['/nas/a', '/nas/b'].map((folder) => drives.isReachable(folder, back)))).toEqual([
    false,
    false,
  ])
  expect([drives.isAway('/nas/c'), drives.isAway('/home/a')]).toEqual([true, false])
  drives.whenReachable('/nas/a', work)
  expect(look).toHaveBeenCalledOnce()

  // Waits up to 10 seconds on the probe that is already running, where the calls above gave up
  // after 20 ms.
  const woken = drives.wakeDrive('/nas/a')
  answers[0]?.()
  expect(await woken).toBe(true)
  await vi.waitFor(() => expect(back).toHaveBeenCalledOnce())
  expect(drives.isAway('/nas/a')).toBe(false)
  expect(work).not.toHaveBeenCalled()
  // The answer counts for 3 seconds, so this needs no new probe.
  drives.whenReachable('/nas/a', work)
  answers[1]?.()
  await vi.waitFor(() => expect(work).toHaveBeenCalledOnce())
})
