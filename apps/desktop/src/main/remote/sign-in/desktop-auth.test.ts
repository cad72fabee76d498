/*
 * Runs `DesktopAuth` against a test cloud and a session file in a temporary folder, from the
 * browser's callback to refresh and sign-out. `open` builds the cloud, the file and the object
 * under test, and records in `heard` what listeners are told, with null for a sign-out. Many tests
 * are about overlap: two sign-ins, several callers of one refresh, two objects on one file, or an
 * answer held back until something newer has happened. They check the returned value, the file,
 * the listeners and often the number of refresh requests together.
 */
import { existsSync, statSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { standInBrowser } from '@pelmoria/stand-ins/cloud'
import { expect, test, vi } from 'vitest'
import { holdAnswer, testCloud } from '../../../../test/support/test-cloud'
import { authFunctionUrl } from '../cloud/addresses'
import { DesktopAuth, type DesktopAuthOptions } from './desktop-auth'
import { DONE_PAGE, FAILED_PAGE } from './loopback'
import { readSession, writeSession } from './session-file'
import { desktopSignInPage } from './sign-in-page'

const ME = 'me@example.com'
const OTHER = 'other@example.com'

/** With `secondsLeft`, somebody is already signed in, and the access token expires after that time. */
const open = async ({
  secondsLeft,
  ...options
}: Partial<DesktopAuthOptions> & { secondsLeft?: number } = {}) => {
  const cloud = await testCloud()
  const file = path.join(tempFolder(), 'pelmoria-session.json')
  // Must be written before `DesktopAuth` is created, because its constructor reads the file.
  if (secondsLeft)
    writeSession(file, { ...cloud.accounts.session(), expiresAt: Date.now() + secondsLeft * 1000 })
  const settings = { file, authUrl: authFunctionUrl(cloud.config), openUrl: standInBrowser(), ...options }
  const auth = new DesktopAuth(settings)
  const heard: (string | null)[] = []
  auth.onChange(({ email }) => heard.push(email))
  return { cloud, file, settings, auth, heard, refreshes: () => cloud.traffic.received('/refresh').length }
}

/** A browser that never goes beyond the first page. */
const createIdleBrowser = () => {
  const opened: URL[] = []
  // Waits until the sign-in has opened its page, then builds the callback address with the right
  // state and no code, so that a test can append its own ending.
  const callback = async (index = 0) => {
    const { searchParams } = await vi.waitUntil(() => opened[index], { interval: 5, timeout: 10_000 })
    return `${searchParams.get('redirect_uri')}?state=${searchParams.get('state')}`
  }
  return { opened, callback, openUrl: (address: string) => opened.push(new URL(address)) }
}

/**
 * Handles the rejection at once, so a sign-in may fail before the test awaits it. A promise that
 * unexpectedly succeeds yields its value as text, which then fails the comparison.
 */
const failureOf = (promise: Promise<unknown>) => promise.then(String, (error: Error) => error.message)

test('a sign-in through the browser lasts over a restart, in a private file, until the sign-out', async () => {
  const browser = vi.fn(standInBrowser())
  const { cloud, auth, file, settings, heard } = await open({ openUrl: browser })
  const status = await auth.signIn()
  expect(status).toEqual({ signedIn: true, ...cloud.accounts.user() })
  expect(await browser.mock.results[0]?.value).toBe(DONE_PAGE)
  // A second object on the same file plays the part of the restarted app.
  expect(new DesktopAuth(settings).status()).toEqual(status)
  if (process.platform !== 'win32') expect(statSync(file).mode & 0o777).toBe(0o600)

  const token = await auth.accessToken()
  await auth.signOut()
  // Signing out twice is allowed, and listeners hear null again: with no session,
  // `replaceSession(null)` compares undefined with null, finds them different and emits.
  await auth.signOut()
  expect([existsSync(file), cloud.accounts.accessTokens.get(token), heard]).toEqual([
    false,
    undefined,
    [ME, null, null],
  ])
})

// The ending is glued to the state value, so `x&code=abc` spoils the state itself. A forged code
// still gets the done page, because the browser is answered before the code is exchanged.
test.each([
  ['&code=', 'state_mismatch', FAILED_PAGE],
  ['x&code=abc', 'state_mismatch', FAILED_PAGE],
  ['&error=access_denied', 'cancelled', FAILED_PAGE],
  ['&code=forged', 'exchange_failed', DONE_PAGE],
])('a callback with "%s" fails as %s and keeps the old session', async (ending, code, page) => {
  const browser = createIdleBrowser()
  const { auth } = await open({ openUrl: browser.openUrl, secondsLeft: 600 })
  const failure = failureOf(auth.signIn())
  const callback = await browser.callback()
  // A request for another path gets a 404 and leaves the sign-in waiting for its callback.
  expect((await fetch(new URL('/favicon.ico', callback))).status).toBe(404)
  expect(await (await fetch(callback + ending)).text()).toBe(page)
  expect([await failure, auth.status().email]).toEqual([code, ME])
})

test('a sign-in ends and frees its port when another begins, when its time is up, or without a browser', async () => {
  const browser = createIdleBrowser()
  const { auth, settings } = await open({ openUrl: browser.openUrl })
  const first = failureOf(auth.signIn())
  const callback = await browser.callback()
  // Only `setTimeout` is faked, and only around the second sign-in, so its five minutes pass at
  // once. The first has by then been cancelled by the second.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const second = failureOf(auth.signIn())
  vi.advanceTimersByTime(5 * 60_000).useRealTimers()
  expect([await first, await second]).toEqual(['cancelled', 'timeout'])
  await expect(fetch(callback)).rejects.toThrow()

  const openUrl = () => Promise.reject(new Error('no browser'))
  await expect(new DesktopAuth({ ...settings, openUrl }).signIn()).rejects.toThrow('no browser')
})

test.each([true, false])('the web app is handed only an acceptable page: %s', async (handOff) => {
  const { cloud, settings } = await open()
  cloud.settings.handOff = handOff
  const openUrl = vi.fn(standInBrowser())
  // The hand-over depends on the page to which the sign-in function redirects; when it is not
  // accepted, the browser opens the function's own address and the sign-in still completes.
  const signInPage = (page: string) => desktopSignInPage(page, cloud.config) !== null
  await new DesktopAuth({ ...settings, openUrl, signInPage, webOrigin: cloud.url }).signIn()
  expect(openUrl.mock.calls[0]?.[0].startsWith(`${cloud.url}/?desktop_login=http%3A`)).toBe(handOff)
})

const CALLBACK = '/functions/v1/pelmoria-auth/v1/desktop/auth/callback'
/**
 * Both addresses end in an open redirect parameter, to which each case below appends its target.
 */
const SERVICE = 'https://sql.test/auth/v1/authorize?provider=google&code_challenge=c&redirect_to='
const GOOGLE = `https://accounts.google.com/o/oauth2/v2/auth?response_type=code&code_challenge_method=S256&code_challenge=c&state=s&client_id=i&redirect_uri=`

test.each([
  [`${SERVICE}http://127.0.0.1:9/auth/callback`, true],
  [`${SERVICE}https://sql.test${CALLBACK}`, true],
  [`${SERVICE}http://localhost:9/auth/callback`, false],
  [`${SERVICE}https://evil.test${CALLBACK}`, false],
  [`${SERVICE.replace('google', 'github')}http://127.0.0.1:9/auth/callback`, false],
  [`${GOOGLE}https://api.test${CALLBACK}`, true],
  [`${GOOGLE}https://evil.test${CALLBACK}`, false],
  [`${GOOGLE.replace('S256', 'plain')}https://api.test${CALLBACK}`, false],
  ['no address', false],
])('%s may be handed over: %s', (address, accepted) => {
  const config = {
    apiUrl: 'https://api.test',
    supabaseUrl: 'https://sql.test/',
    publishableKey: '',
    relayOrigin: '',
    githubClientId: '',
    roomStorageOrigin: '',
  }
  // The two extra parameters must be gone from the result, since an accepted page has to equal
  // `address` exactly.
  const page = desktopSignInPage(`${address}&login_hint=me&prompt=none`, config)
  expect(page && decodeURIComponent(page)).toBe(accepted ? address : null)
})

// A token counts as fresh while more than 60 seconds remain: 59 is too few and 90 is enough.
test.each([
  [59, 1],
  [90, 0],
])('ten callers of a token with %i seconds left cause %i refresh', async (secondsLeft, count) => {
  const { auth, file, heard, refreshes } = await open({ secondsLeft })
  const tokens = await Promise.all(Array.from({ length: 10 }, () => auth.accessToken()))
  expect([...new Set(tokens)]).toEqual([readSession(file)?.accessToken])
  // A refresh for the same user emits nothing, so `heard` stays empty in both cases.
  expect([refreshes(), heard]).toEqual([count, []])
})

test('only a 401 that the file cannot explain ends the session', async () => {
  const { cloud, auth, file, settings, heard, refreshes } = await open({ secondsLeft: 1 })
  // A server error and a lost connection give null, and an incomplete answer throws; after all
  // three the session is kept for another try.
  cloud.traffic.next('/refresh', { status: 500 })
  cloud.traffic.next('/refresh', { cut: 'before' })
  cloud.traffic.next('/refresh', { status: 200, body: { accessToken: 'alone' } })
  expect([await auth.accessToken(), await auth.accessToken()]).toEqual([null, null])
  await expect(auth.accessToken()).rejects.toThrow('exchange_failed')

  // The other object uses up the shared refresh token, which is request 4. Request 5 then gets a
  // 401, but the file holds a newer, fresh token for the same user, so it is adopted without
  // asking again.
  const otherProcess = new DesktopAuth(settings)
  const rotated = await otherProcess.accessToken()
  expect([await auth.accessToken(), refreshes(), heard]).toEqual([rotated, 5, []])

  // Request 6 stores a token that lasts one second and so is never fresh. After the revocation,
  // request 7 fails with the old token and request 8 with the one from the file; there is no third
  // try, and the session ends.
  cloud.settings.accessTokenLifeMs = 1000
  await otherProcess.refresh()
  cloud.accounts.refreshTokens.revoke()
  expect([await auth.refresh(), refreshes(), heard, existsSync(file)]).toEqual([null, 8, [null], false])
})

test.for([
  { refused: false, next: 'signOut', email: null },
  { refused: false, next: 'signIn', email: OTHER },
  { refused: true, next: 'signIn', email: OTHER },
] as const)(
  'a late refresh (refused: $refused) changes nothing after $next',
  async ({ refused, next, email }) => {
    const { cloud, auth, file, heard } = await open({ secondsLeft: 1, openUrl: standInBrowser(OTHER) })
    // The late answer is then a 401, which must not end the newer session either: the generation
    // is compared before the status is looked at.
    if (refused) cloud.accounts.refreshTokens.revoke()
    const held = holdAnswer(cloud, '/refresh')
    const refresh = auth.refresh()
    // The refresh has to be under way before the session changes, or there would be no late answer
    // to ignore.
    await held.requestArrived()
    await auth[next]()
    held.release()
    expect([await refresh, auth.status().email, readSession(file)?.email ?? null]).toEqual([
      null,
      email,
      email,
    ])
    // A change of user is heard as a sign-out followed by the new email.
    expect(heard).toEqual(email ? [null, email] : [null])
  },
)

test('the late exchange of a replaced sign-in does not overwrite the newer one', async () => {
  const { cloud, auth, heard } = await open()
  const held = holdAnswer(cloud, '/session')
  const first = failureOf(auth.signIn())
  // The first sign-in already has its code here, so the abort can only take effect after the
  // exchange, where the signal is checked before the session is stored.
  await held.requestArrived()
  cloud.settings.signsIn = OTHER
  await auth.signIn()
  held.release()
  expect([await first, auth.status().email, heard]).toEqual(['cancelled', OTHER, [OTHER]])
})
