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
    look: () => new Promise((resolve) => looks.push(resolve)),
    changed: () => changes++,
  })
  return { clock, looks, ask: () => remotes.remoteOf('/site'), changes: () => changes }
}

test('nobody waits long for a slow look, and news are told when it ends', async () => {
  const { clock, looks, ask, changes } = setUp()
  const first = ask()
  await clock.advance(300)
  expect(await first).toBeNull()
  const second = ask()
  await clock.advance(300)
  expect(await second).toBeNull()
  expect(looks).toHaveLength(1)

  looks[0]?.(site('main'))
  await clock.advance(0)
  expect(changes()).toBe(1)
  expect(await ask()).toEqual(site('main'))
})

test('after a minute the folder is looked at again, and what was known serves meanwhile', async () => {
  const { clock, looks, ask, changes } = setUp()
  const first = ask()
  await clock.advance(0)
  looks[0]?.(site('main'))
  expect(await first).toEqual(site('main'))

  await clock.advance(60_000)
  const second = ask()
  await clock.advance(300)
  expect(await second).toEqual(site('main'))
  looks[1]?.(site('main'))
  await clock.advance(0)
  expect([looks.length, changes()]).toEqual([2, 0])
})
