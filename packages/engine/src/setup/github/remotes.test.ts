/*
 * Tests the cache with a fake clock and lookups that finish only when a test resolves them. Each
 * started lookup puts its resolver into `looks`, `ask` requests a folder, and `changes` counts the
 * reported events.
 */
import type { GithubRemote } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import { GithubRemotes } from './remotes'

const site = (branch: string): GithubRemote => ({ repo: 'me/site', branch })

const setUp = () => {
  const clock = new FakeClock()
  const looks: ((found: GithubRemote | null) => void)[] = []
  let changes = 0
  const remotes = new GithubRemotes({
    clock,
    readRemote: () => new Promise((resolve) => looks.push(resolve)),
    changed: () => changes++,
  })
  return { clock, looks, ask: (folder = '/site') => remotes.remoteOf(folder), changes: () => changes }
}

test('nobody waits long for a slow look, and news are told when it ends', async () => {
  const { clock, looks, ask, changes } = setUp()
  const first = ask()
  // Exactly the time a caller waits; nothing is known yet, so the answer is null.
  await clock.advance(300)
  expect(await first).toBeNull()
  const second = ask()
  await clock.advance(300)
  expect(await second).toBeNull()
  // The second request came after 300 ms, well within the minute, and shared the running lookup.
  expect(looks).toHaveLength(1)

  looks[0]?.(site('main'))
  await clock.advance(0)
  expect(changes()).toBe(1)
  expect(await ask()).toEqual(site('main'))
})

test('the news of many slow looks are told once, when the last one ends', async () => {
  const { clock, looks, ask, changes } = setUp()
  const asked = ['/site', '/shop', '/blog'].map(ask)
  await clock.advance(300)
  expect(await Promise.all(asked)).toEqual([null, null, null])
  const told: number[] = []
  // The first two results are news but wait while others run. The last finds null, which is no
  // news itself, yet its end releases the single event.
  for (const found of [site('main'), site('draft'), null]) {
    looks.shift()?.(found)
    await clock.advance(0)
    told.push(changes())
  }
  expect(told).toEqual([0, 0, 1])
})

test('after a minute the folder is looked at again, and what was known serves meanwhile', async () => {
  const { clock, looks, ask, changes } = setUp()
  const first = ask()
  await clock.advance(0)
  looks[0]?.(site('main'))
  expect(await first).toEqual(site('main'))

  // An age of 60,000 ms is no longer fresh, so the next request starts a second lookup.
  await clock.advance(60_000)
  const second = ask()
  await clock.advance(300)
  expect(await second).toEqual(site('main'))
  // The caller already got this same value from the cache, so no event follows.
  looks[1]?.(site('main'))
  await clock.advance(0)
  expect([looks.length, changes()]).toEqual([2, 0])
})
