/*
 * Exercises the GitHub device flow in two ways: through the calls of a whole engine, and through a
 * bare `GithubOAuth` on a fake clock. The `open` helper builds the second kind and returns `poll`,
 * which moves the clock to the next poll. Tests queue an answer with `github.traffic.next` before
 * the step that should meet it. Outcomes are then read from `status`, `token`, the vault file and
 * the recorded `changes`.
 */
import { existsSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { startGithub } from '@pelmoria/stand-ins/github'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { openEngine } from '../../testing/open-engine'
import { tempFolder } from '../../testing/temp-db'
import { testSealer } from '../../testing/test-sealer'
import { type Sealer, safeStorageGithubToken } from '../vault'
import { GithubOAuth } from './github-oauth'
import { GITHUB_OAUTH_COPY } from './texts'

const TOKEN = '/login/oauth/access_token'

/** Like the real keychain, it is available only after `ready` was called. */
const slowSealer = (): Sealer => {
  // Each sealer starts out locked, so a second engine must wait for `ready` itself before it can
  // read the token.
  let reached = false
  const ready = async () => {
    reached = true
  }
  return { ...testSealer(), available: () => reached, ready }
}

const open = async ({ sealer = slowSealer(), code = {} } = {}) => {
  const github = await startGithub({ code })
  onTestFinished(async () => void (await github.close()))
  const file = path.join(tempFolder(), 'github-oauth.json')
  const clock = new FakeClock()
  const changes: boolean[] = []
  const oauth = new GithubOAuth({
    ...github.settings,
    vault: safeStorageGithubToken(file, sealer),
    clock,
    // Keeps the relink flag of each notification, so tests can check both how many there were and
    // what they said.
    onChange: (relink) => changes.push(relink),
    log: () => {},
  })
  /** Triggers the next poll, and waits until it has ended the flow or scheduled another poll. */
  const poll = async (seconds = 5) => {
    // A flow that ends adds one entry to `changes`, which is how the wait below tells an end from
    // a rescheduled poll.
    const before = changes.length
    // Stops one millisecond short, so 4999 ms for a 5 s wait, to prove that the poll does not come
    // early.
    await clock.advance(seconds * 1000 - 1)
    expect(clock.waiting).toBe(1)
    await clock.advance(1)
    // Either outcome gives 1: one waiting timer and no change, or no timer and one change. While
    // the request is under way the sum is 0, so the wait goes on.
    await vi.waitFor(() => expect(clock.waiting + changes.length - before).toBe(1), {
      interval: 5,
      timeout: 10_000,
    })
  }
  return { github, file, clock, changes, oauth, poll }
}

test('an engine links GitHub, keeps the token sealed over a restart, and forgets it', async () => {
  // A hundredth of a second, so that the poll is due after 10 ms.
  const github = await startGithub({ code: { interval: 0.01 } })
  onTestFinished(async () => void (await github.close()))
  const folder = tempFolder()
  const file = path.join(folder, 'github-oauth.json')
  const start = () =>
    openEngine(folder, {
      githubOAuth: { ...github.settings, vault: safeStorageGithubToken(file, slowSealer()) },
    })

  const first = start()
  // Subscribed before the flow starts, so that the event cannot be missed.
  const changed = new Promise((resolve) =>
    first.onEvent(({ type }) => type === 'github.changed' && resolve(type)),
  )
  const pending = await first.call('github.team.connect', {})
  expect(await first.call('github.team.status', {})).toEqual({
    available: true,
    login: null,
    pending,
    error: null,
  })
  await fetch(pending.url)
  await changed
  expect(readFileSync(file, 'utf8')).not.toContain('gho_')
  await first.stop()

  // The login can appear here only if the engine waits for the new sealer before it reads the
  // file.
  const second = start()
  expect(await second.call('github.team.status', {})).toMatchObject({ login: 'octo-baker', pending: null })
  await second.call('github.team.disconnect', {})
  expect(existsSync(file)).toBe(false)
})

test('an engine without a cloud or a client id says so', async () => {
  const { call } = openEngine(tempFolder())
  expect(await call('github.team.status', {})).toEqual({
    available: false,
    login: null,
    pending: null,
    error: null,
  })
  await expect(call('github.team.connect', {})).rejects.toThrow(GITHUB_OAUTH_COPY.off)
  // Signing in without a host returns the signed-out state, while a call that needs an account
  // rejects.
  expect(await call('auth.signIn', {})).toEqual({ signedIn: false, email: null, userId: null })
  await expect(call('pcs.setMain', {})).rejects.toThrow('먼저 pelmoria에 로그인해 주세요')
})

test('polls slow down when asked, outlast a lost line, and stop when the code has run out', async () => {
  // Without an interval the default of 5 seconds applies. The page lies outside the web origin, so
  // the flow must show its own address instead.
  const code = { interval: undefined, expires_in: 80, verification_uri: 'https://example.com/login/device' }
  const { github, oauth, poll } = await open({ code })
  expect((await oauth.start()).url).toBe(`${github.settings.origins.web}/login/device`)
  // The wait grows from 5 to 10 (5 more), then to 15 (10 is no longer than the present 10, so 5
  // more), then to 20 (longer than 15, so taken as asked).
  for (const interval of [undefined, 10, 20]) {
    github.traffic.next(TOKEN, { status: 200, body: { error: 'slow_down', interval } })
  }
  github.traffic.next(TOKEN, { cut: 'before' })
  // The polls fall at 5, 15, 30, 50, 70 and 90 seconds. The code lasts 80, so the sixth ends the
  // flow without a request, which leaves five.
  for (const seconds of [5, 10, 15, 20, 20, 20]) await poll(seconds)
  expect(await oauth.status()).toMatchObject({ pending: null, error: GITHUB_OAUTH_COPY.expired })
  expect(github.traffic.received(TOKEN)).toHaveLength(5)
})

// In the last row the requests succeed and the sealer is what fails, so the flow gets as far as
// storing the token.
test.for([
  { end: 'denied', path: TOKEN, fault: { status: 200, body: { error: 'access_denied' } } },
  { end: 'expired', path: TOKEN, fault: { status: 200, body: { error: 'expired_token' } } },
  { end: 'failed', path: TOKEN, fault: { status: 500 } },
  { end: 'failed', path: '/user', fault: { cut: 'before' } },
  { end: 'noVault', path: '/user', fault: {}, sealer: { ...testSealer(), available: () => false } },
] as const)('a flow ends as $end at $path and stores nothing', async ({ end, path, fault, ...options }) => {
  const { github, oauth, poll, file, changes } = await open(options)
  await oauth.start()
  // The code is approved in every row, so only the fault or the sealer can keep the flow from
  // linking.
  github.allow()
  github.traffic.next(path, fault)
  await poll()
  expect(await oauth.status()).toMatchObject({ login: null, pending: null, error: GITHUB_OAUTH_COPY[end] })
  expect([existsSync(file), changes]).toEqual([false, [false]])
})

test('a replaced flow cannot link, and a token that the cloud refuses is forgotten once', async () => {
  const { github, oauth, clock, poll, changes } = await open()
  github.traffic.next('/device/code', { status: 503 })
  await expect(oauth.start()).rejects.toThrow(GITHUB_OAUTH_COPY.startFailed)

  await oauth.start()
  github.allow()
  let release = () => {}
  // Holds the answer back, so that the flow can be replaced while its request is still under way.
  github.traffic.next(TOKEN, { delay: new Promise<void>((resolve) => (release = resolve)) })
  await clock.advance(5000)
  await vi.waitFor(() => expect(github.traffic.received(TOKEN)).toHaveLength(1), 10_000)
  await oauth.start()
  release()
  await poll()
  expect(await oauth.token()).toBeNull()

  github.allow()
  await poll()
  expect(await oauth.token()).toMatch(/^gho_/)
  // One lookup in total shows that the late token of the replaced flow was dropped before it was
  // used.
  expect(github.traffic.received('/user')).toHaveLength(1)
  oauth.rejected()
  // The vault is empty by now, so the second call must not add another `false` to `changes`.
  oauth.rejected()
  expect([await oauth.token(), changes]).toEqual([null, [true, false]])
})
