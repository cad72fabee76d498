/*
 * Tests paying with credits against a test cloud: model calls through the meter, reading the
 * balance, and the stored choice between own key and credits. One server serves the whole file;
 * before each test the config, the balance, the charge and the recorded requests are set back, so
 * a case can change them freely. `make` runs a model's own `call` with the meter's `fetch`, and
 * the tests compare what is charged with what the server received.
 */
import { type CloudRequest, type StandInCloud, startCloud } from '@pelmoria/stand-ins/cloud'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { PIXEL } from '../../../testing/pixel'
import { tempDb } from '../../../testing/temp-db'
import { Settings } from '../../core'
import { checkParams } from '../models/check-params'
import { modelFetch } from '../models/model-fetch'
import { modelById } from '../models/model-list'
import { CREDIT_KEY, creditMeter } from './credit-meter'
import type { CreditsConfig } from './credits-config'
import { dbSources } from './key-sources'
import { readCredits } from './read-credits'

let cloud: StandInCloud
let config: CreditsConfig
const PICTURE = { mediaType: 'image/png', data: Buffer.from(PIXEL.data, 'base64') }

beforeAll(async () => {
  cloud = await startCloud()
})
afterAll(() => cloud.close())
beforeEach(() => {
  const { accessToken } = cloud.accounts.session()
  // Rebuilt for each test, because cases overwrite `accessToken` on this very object.
  config = {
    url: `${cloud.url}/functions/v1/next-image-proxy`,
    apikey: 'publishable',
    client: 'pc/1.2.3',
    accessToken: async () => accessToken,
  }
  Object.assign(cloud.credits, {
    balanceMicro: 5_000_000,
    entries: [],
    chargeMicro: 13_829,
    tellsCharge: true,
  })
  cloud.traffic.requests.length = 0
})

/** One model call as a run makes it. */
const make = async (id: string, images = [] as (typeof PICTURE)[], given = {}) => {
  const model = modelById(id)
  const params = model && checkParams(model.params, given)
  if (!model || typeof params !== 'object') throw new Error(String(params))
  const meter = creditMeter(config, modelFetch)
  const signal = new AbortController().signal
  const made = await model.call(
    { prompt: '빵', images, params },
    { key: CREDIT_KEY, fetch: meter.fetch, signal },
  )
  return { count: made.images.length, usd: meter.chargedUsd() }
}

// The columns are the model, the input pictures, the count, the route, the content type and the
// price. Each request costs 13,829 millionths, so the two pictures of the last case need two
// requests and 0.027658 dollars.
test.each([
  ['openai/gpt-image-1-mini', [], 1, 'openai/generations', 'application/json', 0.013829],
  ['openai/gpt-image-1-mini', [PICTURE], 1, 'openai/edits', 'multipart/form-data; boundary=', 0.013829],
  ['google/gemini-2.5-flash-image', [], 2, 'google/interactions', 'application/json', 0.027658],
])('%s is paid with credits', async (id, images, count, route, contentType, usd) => {
  expect(await make(id, images, { n: count })).toEqual({ count, usd })
  expect(cloud.credits.balanceMicro).toBe(5_000_000 - usd * 1e6)

  const requests = cloud.traffic.received(`/v1/image/${route}`)
  expect(new Set(requests.map(({ headers }) => headers['x-pelmoria-request'])).size).toBe(count)
  const [{ headers, bytes } = {} as CloudRequest] = requests
  expect(headers).toMatchObject({ apikey: 'publishable', 'x-pelmoria-client': 'pc/1.2.3' })
  expect(headers['content-type']).toContain(contentType)
  // The key given to the adapter must show up neither in the headers nor in the body.
  expect(JSON.stringify(headers) + bytes).not.toContain(CREDIT_KEY)
})

// The picture has been made, so the call succeeds and just the sum stays at 0; a charge counts if
// it is a whole number of millionths from 0 up.
test.each<[string, () => void, number]>([
  ['no charge', () => Object.assign(cloud.credits, { tellsCharge: false }), 0],
  ['a broken charge', () => Object.assign(cloud.credits, { chargeMicro: 1.5 }), 0],
  ['a negative charge', () => Object.assign(cloud.credits, { chargeMicro: -3 }), 0],
])('an answer with %s adds nothing', async (_, change, usd) => {
  change()
  expect(await make('openai/gpt-image-1-mini')).toEqual({ count: 1, usd })
})

// Each change breaks one thing before the call. 401 and 404 get fixed texts, another status shows
// the service's own message or else its number, and a failure without an answer gets no number.
test.each<[string, () => void, string]>([
  [
    'signed out',
    () => Object.assign(config, { accessToken: () => null }),
    'pelmoria 크레딧을 쓰려면 PC에서 pelmoria에 로그인해 주세요',
  ],
  [
    'a token that has ended',
    () => Object.assign(config, { accessToken: () => 'old' }),
    'pelmoria 크레딧을 쓰려면 PC에서 pelmoria에 로그인해 주세요',
  ],
  [
    'no such service',
    () => cloud.traffic.next('generations', { status: 404 }),
    '이 PC에서는 pelmoria 크레딧을 쓸 수 없어요',
  ],
  ['too little money', () => Object.assign(cloud.credits, { balanceMicro: 10 }), '크레딧이 모자라요'],
  [
    'a broken service',
    () => cloud.traffic.next('generations', { status: 500, body: '<html>' }),
    'pelmoria 크레딧 서버에 닿지 못했어요 (HTTP 500)',
  ],
  [
    'no line',
    () => cloud.traffic.next('generations', { cut: 'before' }),
    'pelmoria 크레딧 서버에 닿지 못했어요',
  ],
  [
    'a token that cannot be renewed',
    () => Object.assign(config, { accessToken: () => Promise.reject(new TypeError('fetch failed')) }),
    'pelmoria 크레딧 서버에 닿지 못했어요',
  ],
  [
    'a refusal that repeats the token',
    () => {
      // The service quotes the token back; `scrub` must hide it before the text reaches the
      // person.
      Object.assign(config, { accessToken: () => 'my-token' })
      cloud.traffic.next('generations', {
        status: 403,
        body: JSON.stringify({ error: { message: 'no my-token' } }),
      })
    },
    'no ***',
  ],
])('%s: the call fails', async (_, change, message) => {
  change()
  // An `Error` is compared by its whole message, while a string would match a part: a surplus
  // "(HTTP 500)" would then go unnoticed.
  await expect(make('openai/gpt-image-1-mini')).rejects.toThrow(new Error(message))
})

test('credits pay for no other address', async () => {
  const { fetch } = creditMeter(config, modelFetch)
  // The lookup takes the address literally, so the added `?x` is enough for a refusal, and it
  // comes before the token is asked for or anything is sent.
  await expect(fetch('https://api.openai.com/v1/images/generations?x')).rejects.toThrow(
    'pelmoria 크레딧으로 보낼 수 없는 요청이에요',
  )
  expect(cloud.traffic.requests).toEqual([])
})

describe('the balance', () => {
  const NONE = { available: true, signedIn: true, balanceUsd: null, marginPercent: 5, entries: [] }
  const UNREACHABLE = { ...NONE, error: 'pelmoria 크레딧 서버에 닿지 못했어요' }

  test('comes with the last 30 entries', async () => {
    const entry = { kind: 'charge' as const, amountMicro: -42_000, at: '2026-12-01', model: null }
    const strange = { kind: 'gift', amountMicro: 1 } as unknown as typeof entry
    // Two unusable entries and 35 good ones. Filtering must come before the cut at 30: the other
    // way round, 28 would be left.
    cloud.credits.entries = [strange, { ...entry, amountMicro: '1' as never }, ...Array(35).fill(entry)]
    const { entries, ...rest } = await readCredits(config, modelFetch)
    expect(rest).toEqual({ available: true, signedIn: true, balanceUsd: 5, marginPercent: 5 })
    expect(entries).toEqual(Array(30).fill({ kind: 'charge', usd: -0.042, at: '2026-12-01', model: null }))
  })

  // A token that cannot be had counts as signed out here, without an error, whereas a model call
  // reports the service as unreachable. A 401 gives both signs: signed out and an error.
  test.each<[string, () => void, object]>([
    ['signed out', () => Object.assign(config, { accessToken: () => null }), { ...NONE, signedIn: false }],
    [
      'a token that cannot be had',
      () => Object.assign(config, { accessToken: () => Promise.reject(new Error()) }),
      { ...NONE, signedIn: false },
    ],
    [
      'a token that has ended',
      () => Object.assign(config, { accessToken: () => 'old' }),
      { ...UNREACHABLE, signedIn: false },
    ],
    ['no such service', () => cloud.traffic.next('credits', { status: 404 }), { ...NONE, available: false }],
    ['a broken service', () => cloud.traffic.next('credits', { status: 500 }), UNREACHABLE],
    [
      'an answer that is no JSON',
      () => cloud.traffic.next('credits', { status: 200, body: 'hello' }),
      UNREACHABLE,
    ],
    ['no line', () => cloud.traffic.next('credits', { cut: 'before' }), UNREACHABLE],
  ])('%s', async (_, change, balance) => {
    change()
    expect(await readCredits(config, modelFetch)).toEqual(balance)
  })

  test('is not offered without a cloud', async () => {
    expect(await readCredits(undefined, modelFetch)).toEqual({ ...NONE, available: false, signedIn: false })
  })
})

test('the source of each provider is remembered; what cannot be read counts as the own key', () => {
  const settings = new Settings(tempDb())
  const sources = dbSources(settings)
  expect(sources.get('openai')).toBe('byok')
  // `fal` is not among the providers with a choice and `free` is no source, so both read as the
  // own key. `constructor` is found on any plain object, but its value is not `credits`.
  settings.set('image.keySources', '{"google":"credits","fal":"credits","openai":"free"}')
  expect(['google', 'fal', 'openai', 'constructor'].map(sources.get)).toEqual([
    'credits',
    'byok',
    'byok',
    'byok',
  ])
  // Writing stores the filtered choices, so the unusable `fal` entry disappears.
  sources.set('openai', 'credits')
  expect(settings.getJson('image.keySources')).toEqual({ google: 'credits', openai: 'credits' })
  settings.set('image.keySources', 'null')
  expect(sources.get('google')).toBe('byok')
})
