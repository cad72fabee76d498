/*
 * Drives signIn through its real loopback server, while a fixture plays the consent page and
 * Google's endpoints and the clock stands at 1000. The tests cover one success, the failures after
 * a redirect, and the waits that end without one.
 */
import { expect, test } from 'vitest'
import { testGoogle } from '../../../testing/google-fixture'
import { OAUTH_COPY } from '../texts'
import { type SignInDeps, signIn } from './sign-in'

const SCOPE = 'https://www.googleapis.com/auth/'

const setUp = async () => {
  const google = await testGoogle()
  const { googleClient, googleFetch, openUrl } = google.deps
  const run = (deps?: Partial<SignInDeps>) =>
    signIn(googleClient, { fetch: googleFetch, openUrl, now: () => 1000, ...deps })
  return { google, run }
}

test('stray requests are refused while the right one signs in, and the port closes', async () => {
  const { google, run } = await setUp()
  // The full drive scope comes back instead of the drive.file that was asked for, so this also
  // covers the wider grant.
  google.consent.scopes = [`${SCOPE}gmail.modify`, `${SCOPE}drive`]
  const statuses: number[] = []
  let back = ''
  const openUrl = async (url: string) => {
    const query = new URL(url).searchParams
    back = query.get('redirect_uri') ?? ''
    // In turn: no state, a wrong state, and the right state on a wrong path.
    for (const stray of ['/', '/?state=other&code=1', `/other?state=${query.get('state')}&code=1`]) {
      statuses.push((await fetch(back + stray)).status)
    }
    google.deps.openUrl(url)
  }
  // The fixture's expires_in must be 3599: (3599 - 60) * 1000 = 3,539,000.
  expect(await run({ openUrl })).toMatchObject({
    email: google.email,
    tokens: { expiresAt: 1000 + 3_539_000 },
  })
  expect(statuses).toEqual([400, 400, 400])
  expect(await google.pages[0]).toContain('구글 계정을 연결했어요')
  await expect(fetch(back)).rejects.toThrow()
})

test.each([
  [{ error: 'access_denied' }, undefined, OAUTH_COPY.denied],
  [{ error: 'Admin_Policy_Enforced' }, undefined, OAUTH_COPY.adminBlocked],
  [{ error: 'odd' }, undefined, `${OAUTH_COPY.denied} (odd)`],
  [{ scopes: [`${SCOPE}drive.file`] }, undefined, OAUTH_COPY.scopes],
  [{}, { status: 500 }, OAUTH_COPY.tokenFailed('500')],
  [{}, { status: 400, body: { error: 'org_internal' } }, OAUTH_COPY.adminBlocked],
  [{}, { status: 200, body: { access_token: 'a' } }, OAUTH_COPY.noRefresh],
])('consent %j with the token answer %j fails', async (consent, fault, error) => {
  const { google, run } = await setUp()
  Object.assign(google.consent, consent)
  if (fault) google.traffic.next('/token', fault)
  // An Error instance compares the whole message; a plain string would also accept a longer
  // message that contains it.
  await expect(run()).rejects.toThrow(new Error(error))
  expect(await google.pages[0]).toContain('연결하지 못했어요')
})

// The last signal is aborted before signIn starts, so no abort event will come.
test.each<[Partial<SignInDeps>, string]>([
  [{ openUrl: () => {}, timeoutMs: 1 }, OAUTH_COPY.timeout],
  [{ openUrl: () => Promise.reject(new Error('no browser')) }, 'no browser'],
  [{ signal: AbortSignal.abort() }, OAUTH_COPY.stopped],
])('without a redirect it ends: %#', async (deps, error) => {
  await expect((await setUp()).run(deps)).rejects.toThrow(error)
})
