/*
 * Tests how Google accounts are linked, stored, refreshed and removed, against a Google fixture
 * and a temporary folder. The clock stands still until a test moves it, which makes expiry exact.
 * Opening another store on the same folder plays a restart, and writing a token file directly sets
 * up a state that signing in would not produce.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { testGoogle } from '../../../testing/google-fixture'
import { tempFolder } from '../../../testing/temp-db'
import { testSealer } from '../../../testing/test-sealer'
import type { Sealer } from '../../vault'
import { call } from '../google-api'
import { GOOGLE_COPY, OAUTH_COPY } from '../texts'
import { GoogleStore } from './google-store'

const HOUR = 3_600_000
const PATIENT = { timeout: 10_000 }

/** Like the real sealer, this one works only after `ready` has been called. */
const lateSealer = (): Sealer => {
  // A store that asks `available` without first awaiting `ready` would act as if there were no
  // keychain.
  let reached = false
  const ready = async () => {
    reached = true
  }
  return { ...testSealer(), available: () => reached, ready }
}

const setUp = async () => {
  const google = await testGoogle()
  const dir = tempFolder()
  const time = { now: 0 }
  const changed = vi.fn()
  const { googleClient: builtIn, googleFetch: fetch, openUrl } = google.deps
  // `more` is spread last so that a test can replace any dependency. Each store gets a fresh
  // sealer that is not ready yet.
  const open = (more?: object) =>
    new GoogleStore(dir, {
      fetch,
      openUrl,
      builtIn,
      changed,
      now: () => time.now,
      sealer: lateSealer(),
      ...more,
    })
  const tokenFile = (id: string) => path.join(dir, 'accounts', id, 'token.json')
  return { google, dir, time, changed, open, store: open(), tokenFile }
}

test('the client and the tokens are sealed, and open after a restart', async () => {
  const { google, dir, open, tokenFile } = await setUp()
  // Without a built-in client, the store depends on the one given to `setClient`, so the first
  // `add` must fail.
  const store = open({ builtIn: null })
  await expect(store.add('개인')).rejects.toThrow(GOOGLE_COPY.noClient)
  await expect(store.setClient('{"client_id":"a.example.com","client_secret":"s"}')).rejects.toThrow(
    OAUTH_COPY.badClient,
  )
  await store.setClient(google.clientJson)
  // The label has outer blanks and 25 characters; the lookup below shows it trimmed and cut to 20.
  const { id } = await store.add(` ${'가'.repeat(25)} `)

  for (const file of [tokenFile(id), path.join(dir, 'client.json')]) {
    expect(Object.keys(JSON.parse(readFileSync(file, 'utf8')))).toEqual(['sealed'])
  }
  // The new store shares only the folder with the first, so the client must come from the sealed
  // file.
  expect(await open({ builtIn: null }).client()).toEqual(google.deps.googleClient)
  expect(await open().accessToken(id)).toMatch(/^access-/)
  expect(open().find(` ${google.email.toUpperCase()}`)).toEqual({
    id,
    label: '가'.repeat(20),
    email: google.email,
  })
  // Tokens sealed with another key cannot be opened, which the person sees as a lost sign-in.
  await expect(open({ sealer: testSealer('other') }).accessToken(id)).rejects.toThrow('로그인이 풀렸어요')
})

test('without a keychain nothing is linked or written', async () => {
  const { google, dir, open } = await setUp()
  const store = open({ sealer: { ...testSealer(), available: () => false } })
  await expect(store.add('개인')).rejects.toThrow(GOOGLE_COPY.noKeychain)
  await expect(store.setClient(google.clientJson)).rejects.toThrow(GOOGLE_COPY.noKeychain)
  // No consent page was opened, and the folder holds nothing but an empty `accounts`.
  expect([google.pages, readdirSync(dir, { recursive: true })]).toEqual([[], ['accounts']])
})

test('labels and addresses stay unique, also when two sign-ins overlap', async () => {
  const { google, open, store } = await setUp()
  const waiting: string[] = []
  // This sign-in only records its page address, so it hangs at the consent while the next one
  // finishes.
  const slow = open({ openUrl: (url: string) => waiting.push(url) }).add('work')
  await vi.waitUntil(() => waiting[0], PATIENT)
  await store.add('Work')
  await expect(store.add('WORK')).rejects.toThrow(GOOGLE_COPY.labelTaken('WORK'))
  await expect(store.add('other')).rejects.toThrow(GOOGLE_COPY.emailTaken(google.email))
  // With another address, the label is the only conflict left when the slow sign-in resumes. It
  // must therefore be checked again at the end.
  google.consent.email = 'second@example.com'
  waiting.forEach(google.deps.openUrl)
  await expect(slow).rejects.toThrow(GOOGLE_COPY.labelTaken('work'))
  expect(store.list()).toHaveLength(1)
})

test('callers share one refresh, which also seals a plain file; a refused one asks for a new sign-in', async () => {
  const { google, store, time, tokenFile } = await setUp()
  const { id } = await store.add('개인')
  const plain = {
    accessToken: 'old',
    refreshToken: google.refreshTokenFor(google.email),
    expiresAt: 5,
    scope: '',
  }
  writeFileSync(tokenFile(id), JSON.stringify(plain))
  // At time 0 the token has 5 ms left and is used as it is; at 5 it counts as expired.
  expect(await store.accessToken(id)).toBe('old')

  time.now = 5
  const tokens = await Promise.all([store.accessToken(id), store.accessToken(id)])
  // Two distinct values among the four: `old`, and one new token that all three calls share.
  expect(new Set([...tokens, await store.accessToken(id), 'old']).size).toBe(2)
  // One request came from the sign-in, the other from the shared refresh.
  expect(google.traffic.received('/token')).toHaveLength(2)
  expect(readFileSync(tokenFile(id), 'utf8')).not.toContain('refresh')

  time.now += HOUR
  await store.accessToken(id) // with the refresh token that the last answer did not repeat
  time.now += HOUR
  google.refuseRefresh()
  await expect(store.accessToken(id)).rejects.toThrow(GOOGLE_COPY.reauth('개인'))
})

test('a token that Google refuses before its end is replaced at once, or the person learns that they are signed out', async () => {
  const { google, store, tokenFile } = await setUp()
  const { id } = await store.add('개인')
  // By the clock this token is valid for another hour, so only Google's refusal can trigger the
  // refresh.
  const refused = {
    accessToken: 'refused',
    refreshToken: google.refreshTokenFor(google.email),
    expiresAt: HOUR,
    scope: '',
  }
  const profile = () => call(store.api(id), 'https://gmail.googleapis.com/gmail/v1/users/me/profile')
  writeFileSync(tokenFile(id), JSON.stringify(refused))
  expect((await profile()).status).toBe(200)

  // The first call replaced the token, so the refused one has to be put back.
  writeFileSync(tokenFile(id), JSON.stringify(refused))
  google.refuseRefresh()
  await expect(profile()).rejects.toThrow(GOOGLE_COPY.reauth('개인'))
})

test('who removes an account to sign in anew keeps what goes by its id', async () => {
  const { store } = await setUp()
  const { id } = await store.add('개인')
  store.remove(id)
  // The same Google address gets its old id back, though the label is new.
  expect(await store.add('회사')).toMatchObject({ id, label: '회사' })
})

test('a refresh that ends after the removal leaves nothing behind', async () => {
  const { google, store, time, tokenFile } = await setUp()
  const { id } = await store.add('개인')
  time.now += HOUR
  // Index 1 is the refresh, as the sign-in made the first request. The account is removed once
  // that request has arrived.
  const removed = vi
    .waitUntil(() => google.traffic.received('/token')[1], PATIENT)
    .then(() => store.remove(id))
  // Holds the answer back until the removal is done. This must be set before `accessToken` sends
  // the request.
  google.traffic.next('/token', { delay: removed })
  await expect(store.accessToken(id)).rejects.toThrow('구글 계정이 없어요')
  expect(existsSync(path.dirname(tokenFile(id)))).toBe(false)
})

test('an id is never taken for a path', async () => {
  const { store, changed } = await setUp()
  const { id } = await store.add('개인')
  store.remove('..')
  // As a path this would lead to the existing account folder, so it fails only if the id itself is
  // checked.
  await expect(store.accessToken(`../accounts/${id}`)).rejects.toThrow('구글 계정이 없어요')
  // The single change came from `add`; removing `..` neither deleted nor reported anything.
  expect([store.list().length, changed.mock.calls.length]).toEqual([1, 1])
})
