import { createHash, randomBytes } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, truncateSync } from 'node:fs'
import path from 'node:path'
import { HUB_COMMIT, type HubFault, startModelHub } from '@pelmoria/stand-ins/model-hub'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { LOCAL_MODELS, type LocalModel } from './catalog'
import { LocalWeights, type LocalWeightsDeps } from './local-weights'

const REPO = 'maker/model'
/**
 * 90 and 300,000 bytes. The index comes first, so the first request of a fresh download is for it
 * and the second for the weights.
 */
const FILES = { 'model_index.json': randomBytes(90), 'unet/weights.safetensors': randomBytes(300_000) }
const [INDEX, WEIGHTS] = Object.values(FILES) as [Buffer, Buffer]
const MODEL: LocalModel = {
  ...(LOCAL_MODELS[1] as LocalModel),
  id: 'local/small',
  dir: 'small',
  repo: REPO,
  files: Object.entries(FILES).map(([name, { length }]) => [name, length]),
}
/**
 * Same files and folder as MODEL, but with a fixed revision and digests. The `git:` digest is the
 * id Git gives a blob: SHA-1 over 'blob 90', a NUL byte and the content, so the 90 must equal the
 * length of the index.
 */
const PINNED: LocalModel = {
  ...MODEL,
  revision: 'f'.repeat(40),
  files: [
    ['model_index.json', 90, `git:${createHash('sha1').update('blob 90\0').update(INDEX).digest('hex')}`],
    ['unet/weights.safetensors', 300_000, `sha256:${createHash('sha256').update(WEIGHTS).digest('hex')}`],
  ],
}
const GATED: LocalModel = { ...MODEL, gated: true }

interface SetUp extends Partial<LocalWeightsDeps> {
  faults?: HubFault[]
  served?: Record<string, Buffer>
  gated?: Record<string, string>
}

const setUp = async ({ faults = [], served = FILES, gated, ...deps }: SetUp = {}) => {
  const hub = await startModelHub({ [REPO]: served }, gated)
  // Requests for files use up the faults in order. An empty object lets its request through, which
  // is how a test aims at the second file.
  hub.faults.push(...faults)
  const modelsRoot = path.join(tempFolder(), '모델')
  const waits: number[] = []
  const onChange = vi.fn()
  const weights = new LocalWeights({
    modelsRoot,
    fetch: hub.fetch,
    token: async () => null,
    onChange,
    // Records the delay and returns at once, so retries take no real time.
    sleep: async (ms) => waits.push(ms),
    ...deps,
  })
  onTestFinished(async () => void (await Promise.all([weights.cancel(), hub.close()])))
  const on = (...names: string[]) => path.join(modelsRoot, ...names)
  const isWhole = () =>
    Object.entries(FILES).every(([name, bytes]) => readFileSync(on('small', name)).equals(bytes))
  // Size of the weights in the staging folder, or undefined while there is no such file. Tests
  // poll it to learn how much has arrived.
  const staged = () => statSync(on('small.partial/unet/weights.safetensors'), { throwIfNoEntry: false })?.size
  return { hub, weights, waits, onChange, on, isWhole, staged }
}

test('a model without pins of its own is taken at the present commit and verified against its listing', async () => {
  const { hub, weights, on, onChange, isWhole } = await setUp()
  const shown = new Set<unknown>()
  onChange.mockImplementation(() => shown.add(JSON.stringify(weights.state(MODEL))))
  // Both calls share one download, so two files cost two requests. The lookup of the commit and
  // the listing is not among `hub.requests`.
  await Promise.all([weights.download(MODEL), weights.download(MODEL)])
  expect([isWhole(), hub.requests.length, readdirSync(on())]).toEqual([true, 2, ['small']])
  expect([...shown].at(0)).toBe('{"state":"downloading","progress":0,"error":null}')
  // Holds because progress is rounded down to thousandths and reported when that value changes.
  expect(onChange.mock.calls).toHaveLength(shown.size) // no state was reported twice
  const marker = JSON.parse(readFileSync(on('small/.pelmoria-weights.json'), 'utf8'))
  expect(marker).toEqual({ repo: REPO, revision: HUB_COMMIT, at: expect.any(Number) })

  await weights.download(MODEL)
  expect(hub.requests).toHaveLength(2)
  // The marker on disk names HUB_COMMIT, while PINNED asks for its own revision, so equal file
  // sizes do not help. The download that follows fetches both files again: 2 + 2 requests.
  expect(weights.ready(PINNED)).toBe(false) // another revision
  await weights.download(PINNED)
  expect([weights.state(PINNED).state, hub.requests.length]).toEqual(['ready', 4])
  // A file of the wrong size is enough to make the model 'missing'. Nothing failed, so there is no
  // error.
  truncateSync(on('small/model_index.json'), 5)
  expect(weights.state(PINNED)).toEqual({ state: 'missing', progress: null, error: null })
})

test('a broken connection is taken up where it ended, also by a later download', async () => {
  // Each cut response delivers 50,000 more bytes. Five of them reach 250,000, with four delays in
  // between; the fifth break ends the download. The later call asks for the remaining bytes only:
  // 1 request for the index + 5 + 1 = 7.
  const cut = { stallAfter: 50_000 }
  const { hub, weights, staged, waits, isWhole } = await setUp({ faults: [{}, cut, cut, cut, cut, cut] })
  const failed = weights.download(MODEL).catch(() => 'failed')
  for (const bytes of [50_000, 100_000, 150_000, 200_000, 250_000]) {
    await vi.waitFor(() => expect(staged()).toBe(bytes))
    hub.cut()
  }
  expect([await failed, waits]).toEqual(['failed', [1000, 3000, 10_000, 30_000]])
  expect(weights.state(MODEL)).toMatchObject({ error: expect.stringContaining('연결하지 못했어요') })
  await weights.download(MODEL)
  expect([hub.requests.at(-1)?.range, hub.requests.length, isWhole()]).toEqual(['bytes=250000-', 7, true])
})

/**
 * One flipped bit at byte 50. The size stays right, so the digest alone can reveal it.
 */
const wrong = Buffer.from(WEIGHTS.map((byte, at) => (at === 50 ? byte ^ 1 : byte)))

// The last number is how many files the next download has to fetch. A fault in the weights leaves
// the finished index in place, which gives 1; a fault in the index, the first file, leaves both to
// fetch, which gives 2.
test.for<[string, SetUp, LocalModel, string, number]>([
  [
    'a wrong byte',
    { faults: [{}, { content: wrong }] },
    MODEL,
    '해시와 달라요 (unet/weights.safetensors) · 지웠어요',
    1,
  ],
  ['a wrong byte against a pin', { faults: [{}, { content: wrong }] }, PINNED, '해시와 달라요', 1],
  [
    'one byte too many',
    { faults: [{ content: Buffer.alloc(91) }] },
    MODEL,
    '(HTTP 200) · 파일이 예상보다 커요',
    2,
  ],
  [
    'a page that blocks the file',
    { faults: [{}, { page: '<html>' }] },
    MODEL,
    '네트워크가 연결을 막고 있어요',
    1,
  ],
  ['a missing file', { faults: [{ status: 404 }] }, MODEL, '받기에 실패했어요 (HTTP 404)', 2],
  [
    'a refused file',
    { faults: [{ status: 403 }] },
    MODEL,
    '받기를 막았어요 · huggingface.co/maker/model에서',
    2,
  ],
])(
  '%s fails the download, and the next one gets what is missing',
  async ([, options, model, error, missing]) => {
    const { hub, weights, isWhole } = await setUp(options)
    await expect(weights.download(model)).rejects.toThrow(error)
    expect(weights.state(model)).toEqual({
      state: 'missing',
      progress: null,
      error: expect.stringContaining(error),
    })
    // Empties the hub's own list, so that the count below covers the second download alone.
    hub.requests.length = 0
    await weights.download(model)
    expect([hub.requests.length, isWhole()]).toEqual([missing, true])
  },
)

// These conditions are checked before the first file. The disk case is one byte short: the files
// need 90 + 300,000 bytes and 2 GiB must stay free, which makes 2 ** 31 + 300,090. The message
// rounds the need up to 3GB and the free space down to 2GB.
test.for<[string, SetUp, LocalModel, string]>([
  [
    'the repository has another size',
    { served: { ...FILES, 'model_index.json': Buffer.alloc(91) } },
    MODEL,
    '고정해 둔 것과 달라요 (model_index.json)',
  ],
  [
    'the repository lacks a file',
    { served: { 'model_index.json': INDEX } },
    MODEL,
    '달라요 (unet/weights.safetensors) · 받지 않았어요',
  ],
  ['the disk is too full', { free: async () => 2 ** 31 + 300_089 }, MODEL, '3GB가 필요한데 2GB 남았어요'],
  ['a token is missing', {}, GATED, '토큰이 필요해요 · huggingface.co/maker/model에서'],
  [
    'a token is wrong',
    { token: async () => 'hf_old', gated: { [REPO]: 'hf_new' } },
    GATED,
    '토큰이 맞는지 봐 주세요',
  ],
])('no file is fetched when %s', async ([, options, model, error]) => {
  const { hub, weights } = await setUp(options)
  await expect(weights.download(model)).rejects.toThrow(error)
  expect(hub.requests).toEqual([])
})

test('the token goes to the hub, and not on to the host of the large files', async () => {
  const { weights, isWhole } = await setUp({
    token: async () => 'hf_a',
    gated: { [REPO]: 'hf_a' },
    // Null means that the free space is unknown, which must not hold up a download.
    free: async () => null,
  })
  await weights.download(GATED)
  expect(isWhole()).toBe(true)
})

test('a caller who stops waiting leaves the download to the others; one who was stopped before starts none', async () => {
  const { hub, weights, staged, isWhole } = await setUp({ faults: [{}, { stallAfter: 200_000 }] })
  // An aborted signal is noticed before a download is started, so the state does not become
  // 'downloading'.
  await expect(weights.download(MODEL, AbortSignal.abort())).rejects.toThrow('cancelled')
  expect(weights.state(MODEL).state).toBe('missing')

  const leaving = new AbortController()
  const left = weights.download(MODEL, leaving.signal)
  const waiting = weights.download(MODEL, new AbortController().signal)
  await vi.waitFor(() => expect(staged()).toBe(200_000))
  // Ends the wait of this caller alone. The download has its own AbortController and goes on for
  // `waiting`; after the cut it fetches the last 100,000 bytes.
  leaving.abort()
  await expect(left).rejects.toThrow('cancelled')
  hub.cut()
  await waiting
  expect(isWhole()).toBe(true)
})

test('cancelling keeps what has arrived; removing waits for the end and deletes everything', async () => {
  const stall = { stallAfter: 100_000 }
  const { hub, weights, staged, on } = await setUp({ faults: [{}, stall, {}, stall, stall] })
  // Another id and folder for the same repository, so this download runs beside the first instead
  // of joining it.
  const other: LocalModel = { ...MODEL, id: 'local/other', dir: 'other' }
  const failure = weights.download(MODEL).catch(String)
  await vi.waitFor(() => expect(staged()).toBe(100_000))
  const both = weights.download(other).catch(String)
  void weights.cancel('local/small')
  // The state changes as soon as the abort is sent, although the download is still ending and
  // keeps its entry in the map.
  expect([weights.state(MODEL), weights.state(other).state]).toEqual([
    { state: 'missing', progress: null, error: null },
    'downloading',
  ])
  // Starts a new download instead of joining the cancelled one, and queues behind its end. When
  // the old one finishes, it must not drop the map entry that now belongs to the new one.
  const again = weights.download(MODEL).catch(String) // while the first download is still ending
  expect(await failure).toBe('Error: cancelled')
  // The range shows that the 100,000 bytes from before the cancel were kept.
  await vi.waitFor(() => expect(hub.requests.map(({ range }) => range)).toContain('bytes=100000-'))

  // `remove` aborts the download and queues the deletion behind it, so no late write can bring the
  // folder back. `cancel` without an id ends the other model's download too.
  await Promise.all([weights.remove(MODEL), weights.cancel()])
  expect([await again, await both]).toEqual(['Error: cancelled', 'Error: cancelled'])
  expect([existsSync(on('small')), existsSync(on('small.partial')), weights.state(MODEL).error]).toEqual([
    false,
    false,
    null,
  ])
})
