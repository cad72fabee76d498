/*
 * Tests how the configuration is read, the single retry after a 401, and which error codes are
 * passed on. A scripted fetch stands in for the network.
 */
import { expect, test, vi } from 'vitest'
import { firestoreToken, parseClientConfig, roomFilesCall } from './room-calls'

const STORE = { apiKey: 'key', projectId: 'project', databaseURL: null }

// An empty database address reads as none, but a missing one spoils the section. The text 'true'
// is not the boolean, so direct text is off, and files with it despite their own flag.
test.each([
  [{ ...STORE, databaseURL: '' }, STORE],
  [{ ...STORE, databaseURL: undefined }, null],
  [{ ...STORE, apiKey: '' }, null],
])('the store section %o reads as %o, and files need direct text', (firebase, read) => {
  expect(parseClientConfig({ firebase, rooms: { directText: 'true', files: true } })).toEqual({
    firebase: read,
    rooms: { directText: false, files: false },
  })
})

/**
 * `fresh` is the token that a refresh yields, with null for a sign-in that has ended. The answers
 * are used up in order.
 */
const setUp = (fresh: string | null, ...answers: [number, object][]) => {
  const auth = {
    userId: 'ann',
    accessToken: async () => 'old',
    refresh: async () => (fresh === null ? null : { accessToken: fresh }),
  }
  const fetcher = vi.fn<typeof fetch>()
  for (const [status, body] of answers) fetcher.mockResolvedValueOnce(Response.json(body, { status }))
  const tokens = () => fetcher.mock.calls.map(([, init]) => new Headers(init?.headers).get('authorization'))
  const upload = () => roomFilesCall('https://api.test', auth, fetcher)('upload', {})
  return { tokens, upload, storeToken: firestoreToken('https://api.test', auth, fetcher) }
}

test('a 401 is tried once more with a fresh token, and not at all without one', async () => {
  const renewed = setUp('new', [401, {}], [200, { token: 't', userId: 'ann' }])
  expect(await renewed.storeToken()).toEqual({ token: 't', userId: 'ann' })
  expect(renewed.tokens()).toEqual(['Bearer old', 'Bearer new'])

  const ended = setUp(null, [401, {}])
  await expect(ended.upload()).rejects.toThrow('signed_out')
  expect(ended.tokens()).toEqual(['Bearer old'])
})

// A capital letter or a 41st character fails the pattern, and the error then names the status.
test.each([
  ['message_exists', 'message_exists'],
  ['Message_exists', 'files_409'],
  ['a'.repeat(41), 'files_409'],
])('the answer code %s fails a files call with %s', async (code, error) => {
  await expect(setUp(null, [409, { code }]).upload()).rejects.toThrow(new Error(error))
})
