/*
 * Checks which environment variables may replace the production settings, and what is used when a
 * value is refused. A refused value raises no error: the setting falls back to the next source, so
 * the tests compare the resulting configuration.
 */
import { expect, test } from 'vitest'
import { desktopConfig, desktopWebOrigin, isCloudConfigured, PROD_CONFIG } from './config'

const LOCAL = 'http://127.0.0.1:4000'
/**
 * The spaces around the API address are trimmed, and the client id of spaces alone counts as not
 * set.
 */
const ENV = {
  PELMORIA_API_URL: ` ${LOCAL} `,
  PELMORIA_SUPABASE_URL: 'http://sql.test',
  PELMORIA_SUPABASE_KEY: 'key',
  PELMORIA_RELAY_ORIGIN: 'https://relay.test',
  PELMORIA_GITHUB_CLIENT_ID: '  ',
}

test('only a development build reads the variables', () => {
  expect(desktopConfig(ENV, true)).toEqual(PROD_CONFIG)
  const config = desktopConfig(ENV, false)
  expect(config).toMatchObject({ apiUrl: LOCAL, githubClientId: PROD_CONFIG.githubClientId })
  expect(isCloudConfigured(config)).toBe(true)
  expect(isCloudConfigured({ ...config, apiUrl: 'no address' })).toBe(false)
})

// An origin must be written exactly as a URL's origin is, so a trailing slash, capitals or the
// default port 443 rule it out. Plain HTTP is refused for the address outside this PC.
test.each([`${LOCAL}/`, 'http://192.168.0.2', 'https://API.test', 'https://api.test:443'])(
  'the origin %s is dropped',
  (origin) => {
    const env = { ...ENV, PELMORIA_API_URL: origin, PELMORIA_RELAY_ORIGIN: origin }
    // The API falls back to the SQL service's address from the environment before production,
    // while the relay falls back to production directly.
    expect(desktopConfig(env, false)).toMatchObject({
      apiUrl: 'http://sql.test',
      relayOrigin: PROD_CONFIG.relayOrigin,
    })
  },
)

test("the rooms' store is led only to this PC, and their storage origin is nothing but an origin", () => {
  const read = (emulators: string, origin: string) =>
    desktopConfig({ PELMORIA_ROOM_EMULATORS: emulators, PELMORIA_ROOM_STORAGE_ORIGIN: origin }, false)
  expect(read('127.0.0.1:1,127.0.0.1:2,localhost:3', 'https://files.test')).toMatchObject({
    roomEmulators: { auth: '127.0.0.1:1', store: '127.0.0.1:2', database: 'localhost:3' },
    roomStorageOrigin: 'https://files.test',
  })
  // One foreign address among the three discards all of them. `toEqual` ignores keys that are
  // undefined, so the result still equals the production settings.
  expect(read('127.0.0.1:1,store.test:2,127.0.0.1:3', 'https://files.test; script-src *')).toEqual(
    PROD_CONFIG,
  )
})

test('the web origin variable counts only as a bare origin beside a development API', () => {
  const config = desktopConfig(ENV, false)
  expect(desktopWebOrigin({ PELMORIA_WEB_ORIGIN: 'http://web.test' }, config)).toBe('http://web.test')
  expect(desktopWebOrigin({ PELMORIA_WEB_ORIGIN: 'http://web.test/' }, config)).toBeUndefined()
  // With the production API the variable is not read at all, however well formed it is.
  expect(desktopWebOrigin({ PELMORIA_WEB_ORIGIN: 'http://web.test' }, PROD_CONFIG)).not.toBe(
    'http://web.test',
  )
})
