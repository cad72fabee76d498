/*
 * Runs `ModelManager` against a local model hub that can be told to misbehave. `setUp` builds a
 * catalog of one model with three files and a manager on a temporary folder, and queues faults
 * that the hub applies to successive file requests, where an empty fault means a normal answer.
 * The tests then look at the requests received, the waits between tries, the reported states and
 * the bytes on disk. No test sleeps for real, since `sleep` only records the delays.
 */
import { createHash, randomBytes } from 'node:crypto'
import { readdirSync, readFileSync, statSync, truncateSync } from 'node:fs'
import path from 'node:path'
import { type HubFault, startModelHub } from '@pelmoria/stand-ins/model-hub'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { huggingFace, SPEECH_MODELS } from './catalog'
import { ModelManager } from './model-manager'

const INTEGRITY = 'Downloaded model file failed integrity verification'
/**
 * The order matters: it is the order of download, so the position of a fault in the queue decides
 * which file it hits. The name with a space checks that addresses are encoded.
 */
const FILES = {
  'model.bin': randomBytes(300_000),
  'tokenizer.json': randomBytes(20_000),
  'a b.json': randomBytes(90),
}
const [WEIGHTS, TOKENS, CONFIG] = Object.values(FILES) as [Buffer, Buffer, Buffer]

/**
 * Flips one bit and keeps the length, so only the digest can reveal the change. The smallest file
 * has 90 bytes, so position 50 exists in each.
 */
const withWrongByte = (bytes: Buffer) => Buffer.from(bytes.map((byte, at) => (at === 50 ? byte ^ 1 : byte)))

/** Only the first file has a digest in the catalog. Those of the others come from the hub's listing. */
const setUp = async (
  faults: HubFault[] = [],
  served: Record<string, Buffer> = FILES,
  files = FILES as typeof served,
) => {
  const hub = await startModelHub({ 'maker/model': served })
  hub.faults.push(...faults)
  const model = huggingFace({
    id: 'model',
    label: '모델',
    repo: 'maker/model',
    revision: 'abc',
    files: Object.entries(files).map(([name, bytes], index) => ({
      name,
      sizeBytes: bytes.length,
      sha256: index === 0 ? createHash('sha256').update(bytes).digest('hex') : undefined,
    })),
  })
  const modelsDir = tempFolder()
  const waits: number[] = []
  // Reads the size in the temporary folder; before the file exists it gives 0 instead of failing,
  // so that it can be polled.
  const stagedBytes = () =>
    statSync(path.join(modelsDir, 'model.partial/model.bin'), { throwIfNoEntry: false })?.size ?? 0
  const sleep = async (ms: number) => waits.push(ms)
  const models = new ModelManager({ modelsDir, catalog: [model], fetch: hub.fetch, sleep })
  onTestFinished(async () => void (await Promise.all([models.stop(), hub.close()])))
  const onDisk = () => Object.keys(FILES).map((name) => readFileSync(path.join(modelsDir, 'model', name)))
  const isWhole = () => Buffer.concat(onDisk()).equals(Buffer.concat(Object.values(FILES)))
  return { hub, models, modelsDir, waits, stagedBytes, isWhole }
}

test('the catalog has the announced size, and addresses at pinned revisions', () => {
  expect(SPEECH_MODELS.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0)).toBe(1_655_940_060)
  // Forty hexadecimal digits are a full commit id, so a branch name such as `main` would not
  // match.
  for (const { url } of SPEECH_MODELS.flatMap(({ files }) => files))
    expect(url).toMatch(/^https:\/\/[^/]+\/[^/]+\/[^/]+\/resolve\/[0-9a-f]{40}\/[^/]+\?download=true$/)
})

test('two requests share one download, which tells each percent once; a ready model is not fetched again', async () => {
  const { hub, models, modelsDir, isWhole } = await setUp()
  const notices: number[] = []
  models.onProgress((_, progress) => notices.push(progress))
  await Promise.all([models.download('model'), models.download('model')])
  expect([isWhole(), readdirSync(modelsDir)]).toEqual([true, ['model']])
  // Removing duplicates and sorting must change nothing, which proves that progress only rises and
  // never repeats. Sorting as text is enough for numbers from 0 to 1 with two decimals. The
  // closing -1 says that the download is over.
  expect(notices).toEqual([...new Set(notices.slice(0, -1))].sort().concat(-1))
  expect([notices[0], notices.at(-2)]).toEqual([0, 1])

  await models.download('model')
  // One request for each file: neither the second caller nor the later call added any.
  expect(hub.requests).toHaveLength(3)
  expect(await models.state('model')).toEqual({ id: 'model', status: 'ready', progress: null, error: null })
  // The manager remembers the model as ready, but the state is taken from the file sizes on disk,
  // so the damage shows at once.
  truncateSync(path.join(modelsDir, 'model/model.bin'), 5)
  expect((await models.state('model')).status).toBe('missing')
})

test('a connection that is cut three times goes on where it was', async () => {
  const cut = { stallAfter: 70_000 }
  const { hub, models, waits, stagedBytes, isWhole } = await setUp([cut, cut, cut])
  const download = models.download('model')
  // Waits until the bytes are on disk before cutting, because the next request starts from what
  // was written. The fourth try brings the remaining 90,000 bytes.
  for (const bytes of [70_000, 140_000, 210_000]) {
    await vi.waitFor(() => expect(stagedBytes()).toBe(bytes))
    hub.cut()
  }
  await download
  expect(hub.requests.slice(0, 4).map(({ range }) => range)).toEqual([
    undefined,
    'bytes=70000-',
    'bytes=140000-',
    'bytes=210000-',
  ])
  expect([waits, isWhole()]).toEqual([[1000, 3000, 10_000], true])
})

test('a server that ignores the range has the file written from its start', async () => {
  // The first answer ends after 1000 bytes, so the second request asks for the rest but gets the
  // whole file. Appending it would give 301,000 bytes instead of 300,000.
  const { hub, models, isWhole } = await setUp([
    { content: WEIGHTS.subarray(0, 1000) },
    { ignoreRange: true },
  ])
  await models.download('model')
  expect([hub.requests[1]?.range, isWhole()]).toEqual(['bytes=1000-', true])
})

/**
 * The first try and its three retries, so that no good answer follows.
 */
const fourTimes = (fault: HubFault) => [fault, fault, fault, fault]

// Each row holds a title, the faults, the error and the number of waits. Failures that may pass,
// such as a busy server or a short answer, are retried; wrong content, a missing file or too many
// bytes fail at once.
test.for<[string, HubFault[], string, number]>([
  ['a wrong byte against the built-in digest', [{ content: withWrongByte(WEIGHTS) }], INTEGRITY, 0],
  ["a wrong byte against the listing's SHA-256", [{}, { content: withWrongByte(TOKENS) }], INTEGRITY, 0],
  ["a wrong byte against the listing's git id", [{}, {}, { content: withWrongByte(CONFIG) }], INTEGRITY, 0],
  ['a missing file', [{ status: 404 }], 'HTTP 404', 0],
  ['a server that stays down', fourTimes({ status: 503 }), 'HTTP 503', 3],
  ['a limit that stays', fourTimes({ status: 429 }), 'HTTP 429', 3],
  ['too few bytes', fourTimes({ content: Buffer.alloc(7) }), 'Model download ended at 7 of 300000 bytes', 3],
  [
    'too many bytes',
    [{}, {}, { content: Buffer.alloc(91) }],
    'Model download exceeded its expected size (91 of 90 bytes)',
    0,
  ],
])('%s fails the download, and the next one starts from nothing', async ([, faults, error, retries]) => {
  const { hub, models, modelsDir, waits, isWhole } = await setUp(faults)
  await expect(models.download('model')).rejects.toThrow(error)
  expect(await models.state('model')).toEqual({ id: 'model', status: 'missing', progress: null, error })
  expect([waits.length, readdirSync(modelsDir)]).toEqual([retries, []])

  // Emptied so that the first entry belongs to the new download. It has no range, which shows that
  // nothing of the failed attempt was reused.
  hub.requests.length = 0
  await models.download('model')
  expect([hub.requests[0], isWhole()]).toEqual([{ file: 'model.bin' }, true])
})

// The optional fourth value replaces the files that the catalog names, while the hub serves those
// of the second.
test.for<[string, Record<string, Buffer>, string, Record<string, Buffer>?]>([
  ['the listing lacks a file', { 'model.bin': WEIGHTS }, INTEGRITY],
  ['the listing has another size', { ...FILES, 'a b.json': Buffer.alloc(91) }, INTEGRITY],
  ['a name leads out of the folder', FILES, 'Invalid model download filename: ../x', { '../x': CONFIG }],
])('nothing is fetched when %s', async ([, served, error, files]) => {
  const { hub, models } = await setUp([], served, files)
  await expect(models.download('model')).rejects.toThrow(error)
  // Names and sizes of all files are checked before the first is fetched, so even the valid
  // `model.bin` is not requested.
  expect(hub.requests).toEqual([])
})

test('stopping ends a download that hangs', async () => {
  // The model has 320,090 bytes in all, so a stall after 160,000 gives 0.4998, which is rounded to
  // 0.5.
  const { models, modelsDir, waits } = await setUp([{ stallAfter: 160_000 }])
  // The handler is attached before stopping, or the rejection would count as unhandled.
  const failure = models.download('model').catch(() => 'failed')
  await vi.waitFor(async () =>
    expect(await models.state('model')).toMatchObject({ status: 'downloading', progress: 0.5 }),
  )
  await models.stop()
  // An abort is not retried, hence no waits, and `stop` resolves only after the temporary folder
  // is gone.
  expect([await failure, waits, readdirSync(modelsDir)]).toEqual(['failed', [], []])
})

test('a model outside the catalog is unknown', async () => {
  const { models } = await setUp()
  await expect(models.state('other')).rejects.toThrow('Unknown model: other')
  await expect(models.download('other')).rejects.toThrow('Unknown model: other')
})
