/*
 * Checks which token the linker sends and how long it then waits, on a clock that moves only when
 * a test advances it. The fake server records each token before it accepts or refuses it, so the
 * tests read refused attempts from the same list.
 */
import { expect, test, vi } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import type { RoomServer } from '../room-server'
import { GithubLinker } from './github-link'

const MINUTE = 60_000

const setUp = (appToken: string | null) => {
  const clock = new FakeClock()
  const sent: string[] = []
  const linkGithub = vi.fn(async (token: string) => {
    sent.push(token)
    if (token === 'revoked') throw new Error('github_token_invalid')
    if (token === 'unlucky') throw new Error('offline')
    return { login: 'mina', orgs: [] }
  })
  const [log, githubAppTokenRejected] = [vi.fn(), vi.fn()]
  const server = { linkGithub } as Partial<RoomServer> as RoomServer
  const { signal } = new AbortController()
  const linker = new GithubLinker(
    { server, clock, signal, log, logFailure: log, emit: () => {}, wait: (promise) => promise },
    { githubAppToken: async () => appToken, githubToken: async () => 'program', githubAppTokenRejected },
  )
  return { linker, clock, sent, githubAppTokenRejected }
}

test.each([
  { app: 'granted', tokens: ['granted'], dropped: 0, minutes: 360 },
  { app: null, tokens: ['program'], dropped: 0, minutes: 360 },
  { app: 'revoked', tokens: ['revoked', 'program'], dropped: 1, minutes: 360 },
  { app: 'unlucky', tokens: ['unlucky'], dropped: 0, minutes: 30 },
])(
  'the app token $app sends $tokens, again after $minutes minutes',
  async ({ app, tokens, dropped, minutes }) => {
    const { linker, clock, sent, githubAppTokenRejected } = setUp(app)
    await linker.linkIfDue('a')
    expect(githubAppTokenRejected).toHaveBeenCalledTimes(dropped)
    // Stops one millisecond short, at 21,599,999 ms for the 360-minute cases, where a second call
    // must send nothing. The next step lands exactly on the limit, which counts as due because
    // `linkIfDue` compares with `<`.
    await clock.advance(minutes * MINUTE - 1)
    await linker.linkIfDue('a')
    expect(sent).toEqual(tokens)
    await clock.advance(1)
    await linker.linkIfDue('a')
    expect(sent).toEqual([...tokens, ...tokens])
  },
)

test('another account does not inherit the wait, and a relink during an attempt ends it', async () => {
  const { linker, sent } = setUp('granted')
  await linker.linkIfDue('a')
  // Runs up to its first await, so the wait for 'b' is already stored when `clearWait` drops it.
  // The attempt then extends only its own object, and the third call sends again.
  const attempt = linker.linkIfDue('b')
  linker.clearWait()
  await attempt
  await linker.linkIfDue('b')
  expect(sent).toHaveLength(3)
})
