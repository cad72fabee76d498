import { mkdirSync, rmSync, type StatsFs, writeFileSync } from 'node:fs'
import fsPromises from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import path from 'node:path'
import type { FlowEdge, FlowNode, FlowRun, ValueType } from '@pelmoria/contract'
import { startImageProviders } from '@pelmoria/stand-ins/image-providers'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { shownColors, writeClip } from '../../../testing/clips'
import { PIXEL } from '../../../testing/pixel'
import { runPc } from '../../../testing/run-pc'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { thumbOf } from '../cache/result-store'
import { ffmpegAt } from '../ffmpeg/ffmpeg-at'
import { AnswerLost } from '../flow/answer-lost'
import { GivenUp } from '../flow/given-up'
import type { JobPoll, MadeImages, ModelAdapter, ModelRequest } from '../flow/model-adapter'
import { PaidFailure } from '../flow/paid-failure'
import { type ClipJob, writeJob } from '../jobs/clip-job'
import { JOB_COPY } from '../jobs/texts'
import { BLENDER_COPY } from '../kinds/blender/texts'
import { fetchThrough } from '../models/model-fetch'
import { IMAGE_MODELS } from '../models/model-list'
import { ImageSpend } from '../spend/image-spend'
import { planRun } from './plan-run'
import type { RemoteNodeCall, RemoteResult, RunOptions } from './run-options'
import { startRun } from './start-run'
import { RUN_COPY } from './texts'

const PNG = { mediaType: 'image/png', data: Buffer.from(PIXEL.data, 'base64') }

/** A scripted model that costs $0.04 per picture. */
const painter = (
  answer: (request: ModelRequest) => Promise<MadeImages | undefined> = async () => undefined,
) => {
  const keys: string[] = []
  const model: ModelAdapter = {
    ...{ id: 'openai/paint', provider: 'openai', label: '', edits: true, maxInputImages: 4 },
    params: { n: { type: 'int', min: 1, max: 4, default: 1 } },
    estimate: ({ params }) => 0.04 * Number(params.n),
    call: async (request, { key }) => {
      keys.push(key)
      return (await answer(request)) ?? { images: [PNG], costUsd: 0.04 }
    },
  }
  return { model, keys }
}

const prompt = (id: string, text = id): FlowNode => ({ id, kind: 'prompt', params: { text }, where: 'local' })
const paint = (id: string, params = {}, where = 'cloud'): FlowNode => ({
  ...{ id, kind: 'generate', model: 'openai/paint', where },
  params: { prompt: id, ...params },
})
const save = (id: string): FlowNode => ({ id, kind: 'output', params: { name: id }, where: 'local' })
const edge = (way: string, port = 'image', type: ValueType = 'image'): FlowEdge => {
  const [from = '', to = ''] = way.split('>')
  return { from, to, port, type }
}

type Pc = NonNullable<Parameters<typeof runPc>[0]>
type Given = Partial<RunOptions> &
  Pc & { nodes: FlowNode[]; edges?: FlowEdge[]; pc?: ReturnType<typeof runPc> }

const start = ({ nodes, edges = [], cwd = tempFolder(), pc, ...given }: Given) => {
  const seen: FlowRun[] = []
  const used = pc ?? runPc({ models: [painter().model], now: () => 1000, ...given })
  const handle = startRun(
    {
      ...{ id: 'run1', sessionKey: 'chat', cwd, name: 'g', graph: { nodes, edges }, force: [], by: 'ai' },
      estimateUsd: 0,
      prices: new Map(nodes.map(({ id }) => [id, 1])),
      credited: new Set(),
      onChange: (run) => seen.push(run),
      ...given,
    },
    used,
  )
  /** The booked amounts. */
  const spent = () =>
    used.core.db
      .prepare(`SELECT run_id AS runId, node_id AS nodeId, usd FROM image_spend WHERE state = 'booked'`)
      .all()
  return { cwd, handle, spent, seen, pc: used }
}

/** The final states as "id state". */
const statesOf = ({ nodes }: FlowRun) => Object.entries(nodes).map(([id, { state }]) => `${id} ${state}`)

test('unchanged work is done and paid once, in any graph', async () => {
  const { model, keys } = painter()
  const graph = {
    nodes: [save('fox'), paint('p'), prompt('words')],
    edges: [edge('words>p', 'prompt', 'text'), edge('p>fox')],
    models: [model],
  }
  const first = start(graph)
  const { cwd } = first
  const done = await first.handle.done
  expect(done).toMatchObject({ status: 'done', costUsd: 0.04, startedAt: 1000, endedAt: 1000 })
  expect(done.nodes.fox).toMatchObject({ state: 'done', files: ['outputs/g/fox.png'] })
  expect(first.spent()).toEqual([{ runId: 'run1', nodeId: 'p', usd: 0.04 }])
  expect(first.seen.at(-1)).toEqual(done)

  const price = (force?: string[]) => planRun({ ...graph, graph, cwd, force, hasKey: () => false })
  expect(await price()).toMatchObject({ usd: 0, paidNodes: [], missingKeys: [] })
  expect(await price(['p'])).toMatchObject({ usd: 0.04, paidNodes: ['p'], missingKeys: ['openai'] })

  const again = start({
    ...graph,
    nodes: [save('fox'), { ...paint('p'), pos: { x: 1, y: 2 } }, prompt('words')],
    cwd,
  })
  expect(statesOf(await again.handle.done)).toEqual(['words done', 'p cached', 'fox done'])
  const forced = start({ ...graph, cwd, force: ['p'] })
  expect(statesOf(await forced.handle.done)).toEqual(['words done', 'p done', 'fox done'])
  expect([again.spent().length, forced.spent().length, keys.length]).toEqual([0, 1, 2])
})

test('a run pays for nothing that it was not priced for, whatever has changed since', async () => {
  const { model, keys } = painter()
  const graph = { nodes: [paint('p')], edges: [], models: [model] }
  const { cwd, handle } = start(graph)
  const [kept = ''] = (await handle.done).nodes.p?.files ?? []
  const { prices } = await planRun({ ...graph, graph, cwd, hasKey: () => true })
  rmSync(path.join(cwd, '.pelmoria/image/results'), { recursive: true })
  const key = path.basename(kept).slice(0, 40)
  const job = { v: 1, key, model: model.id, job: 'none', submittedAt: 0, graph: 'g', nodeId: 'p', runId: 'r' }
  writeJob(cwd, job as ClipJob) // agents can write such a file; it must change nothing, because pictures have no jobs
  for (const agreed of [prices, new Map([['p', 0.03]])]) {
    const { nodes } = await start({ ...graph, cwd, prices: agreed }).handle.done
    expect(nodes.p).toMatchObject({ state: 'failed', costUsd: 0, error: RUN_COPY.notPriced })
  }
  expect(keys).toHaveLength(1)
})

describe('every one of several pictures', () => {
  const cutOut: FlowNode = { ...paint('cut'), kind: 'remove_bg', params: {} }
  const small: FlowNode = { id: 'small', kind: 'resize', params: { width: 1 }, where: 'local' }
  const graph = { nodes: [paint('p', { n: 3 }), small, cutOut], edges: [edge('p>small'), edge('small>cut')] }
  const paintAll = async ({ params }: ModelRequest) => {
    const n = Number(params.n)
    return { images: Array(n).fill(PNG), costUsd: 0.04 * n }
  }

  test('counts in the price before it is made', async () => {
    const models = [painter(paintAll).model]
    const cwd = tempFolder()
    const { usd, prices } = await planRun({ cwd, graph, models, hasKey: () => true })
    expect(usd).toBe(0.24)
    expect(await start({ ...graph, cwd, models, prices }).handle.done).toMatchObject({
      status: 'done',
      costUsd: 0.24,
    })
  })

  test('is booked, also one that failed while the node went on', async () => {
    let calls = 0
    const { model } = painter(async (request) => {
      calls += 1
      if (calls === 3) throw new PaidFailure('no picture', 0.03)
      return paintAll(request)
    })
    const { handle, spent } = start({ ...graph, models: [model] })
    expect((await handle.done).nodes.cut).toMatchObject({ state: 'done', costUsd: 0.07 })
    expect(spent().at(-1)).toEqual({ runId: 'run1', nodeId: 'cut', usd: 0.07 })
  })
})

test('a failure skips what comes after it and nothing else', async () => {
  const { model } = painter(async ({ prompt }) => {
    if (prompt === 'a') throw new Error('bad key the-key')
    return undefined
  })
  const nodes = [paint('a'), paint('b'), save('c'), paint('d')]
  const { handle } = start({ nodes, edges: [edge('a>b'), edge('b>c')], models: [model] })
  const run = await handle.done
  expect(statesOf(run)).toEqual(['a failed', 'd done', 'b skipped', 'c skipped'])
  expect(run).toMatchObject({ status: 'failed', costUsd: 0.04, nodes: { a: { error: 'bad key ***' } } })
})

test('fewer pictures than asked are kept, but made again the next time', async () => {
  const graph = { nodes: [paint('p', { n: 4 })] }
  const { handle, cwd } = start(graph)
  expect((await handle.done).nodes.p).toMatchObject({ state: 'done', error: '4장 중 1장만 만들었어요' })
  expect(statesOf(await start({ ...graph, cwd }).handle.done)).toEqual(['p done'])
})

test('a stop before the first node cancels them all', async () => {
  const { handle, seen } = start({ nodes: [paint('a'), save('b')], edges: [edge('a>b')] })
  expect(statesOf(handle.run)).toEqual(['a waiting', 'b waiting'])
  handle.cancel()
  expect(await handle.done).toMatchObject({ status: 'cancelled', costUsd: 0 })
  expect(seen.flatMap(statesOf)).not.toContain('a running')
})

test('a picture that a stop cut off has cost its estimate, as nobody can tell whether it was made', async () => {
  let cutOff = () => {}
  const { model, keys } = painter(
    () =>
      new Promise((_, reject) => {
        cutOff = () => reject(new Error('aborted'))
      }),
  )
  const { handle, spent } = start({
    ...{ nodes: [paint('p'), save('q')], edges: [edge('p>q')], models: [model] },
    prices: new Map([['p', 0.04]]),
  })
  await vi.waitFor(() => expect(keys).toHaveLength(1))
  handle.cancel()
  cutOff()
  expect(await handle.done).toMatchObject({ status: 'cancelled', costUsd: 0.04 })
  expect(spent()).toEqual([{ runId: 'run1', nodeId: 'p', usd: 0.04 }])
})

describe('money that a node spent is booked although it failed', () => {
  const blockResultsFolder = (cwd: string) => {
    mkdirSync(path.join(cwd, '.pelmoria/image'), { recursive: true })
    writeFileSync(path.join(cwd, '.pelmoria/image/results'), 'no folder')
  }
  const meter = (usd: number) => () => ({ fetch: async () => new Response(), chargedUsd: () => usd })
  test.each([
    ['by a picture that could not be stored', undefined, {}, 0.04],
    ['by an answer without a picture', async () => Promise.reject(new PaidFailure('empty', 0.03)), {}, 0.03],
    ['as far as anybody can tell, by a lost answer', async () => Promise.reject(new AnswerLost('')), {}, 1],
    [
      'on credits',
      async () => Promise.reject(new Error('empty')),
      { credited: new Set(['openai']), meter: meter(0.05) },
      0.05,
    ],
  ])('%s', async (_, answer, given, usd) => {
    const cwd = tempFolder()
    blockResultsFolder(cwd)
    const { handle, spent } = start({ cwd, nodes: [paint('p')], models: [painter(answer).model], ...given })
    const run = await handle.done
    expect(run.nodes.p).toMatchObject({ state: 'failed', costUsd: usd })
    expect(run.costUsd).toBe(usd)
    expect(spent()).toEqual([{ runId: 'run1', nodeId: 'p', usd }])
  })
})

describe('a picture whose answer breaks off half way costs what the provider charges', () => {
  const GOOGLE = 'google/gemini-nano-banana-2.1'
  const [CUT, WHOLE] = [true, false]
  test.each([
    ['openai/gpt-image-1-mini', 2, [CUT], [], 0.022, 'failed'],
    [GOOGLE, 3, [CUT], [], 0.0336, 'failed'],
    [GOOGLE, 3, [WHOLE, CUT], [], 0.0672, 'done'],
    [GOOGLE, 3, [CUT], [402], 0, 'failed'],
  ])('%s, %i pictures, %j %j', async (model, n, cutAnswers, submitStatuses, usd, state) => {
    const providers = await startImageProviders()
    onTestFinished(providers.close)
    Object.assign(providers.switches, { cutAnswers, submitStatuses, picture: PNG.data })
    const nodes = [{ ...paint('p', { n }), model }]
    const fetch = fetchThrough(providers.url)
    const { handle, spent } = start({ nodes, models: IMAGE_MODELS, fetch })
    const run = await handle.done
    expect(run.nodes.p).toMatchObject({ state, costUsd: usd })
    expect(spent()).toEqual(usd > 0 ? [{ runId: 'run1', nodeId: 'p', usd }] : [])
    if (state === 'failed' && usd > 0) expect(run.nodes.p?.error).toMatch(/^인터넷에 연결하지 못했어요/)
  })

  test('also on credits, which report no charge for it', async () => {
    const { model } = painter(async () => ({ images: [PNG], costUsd: 0.04, lostUsd: 0.04 }))
    const meter = () => ({ fetch: async () => new Response(), chargedUsd: () => 0.042 })
    const { handle } = start({ nodes: [paint('p')], models: [model], credited: new Set(['openai']), meter })
    expect((await handle.done).costUsd).toBe(0.084)
  })
})

test('a paid sound outlives a failed download, and is booked even if it is none', async () => {
  const speaker = {
    ...{ id: 'fal/speak', provider: 'fal', params: {}, output: 'audio' },
    audio: {
      modes: ['speech'],
      estimate: (_: unknown, text: string) => text.length / 100,
      submit: async () => ({ state: 'done', clips: [{ url: 'https://sounds.example/a' }] }),
    },
  } as unknown as ModelAdapter
  const speak = (answers: Response[]) => {
    const nodes: FlowNode[] = [
      { id: 'say', kind: 'text_to_speech', model: speaker.id, params: { prompt: 'hello' }, where: 'cloud' },
    ]
    const fetch = async () => answers.shift() ?? new Response('RIFF....WAVE')
    const pc = runPc({ models: [speaker], fetch, pollMs: 1 })
    onTestFinished(() => pc.clips.stop())
    return start({ nodes, pc })
  }
  const said = speak([new Response(null, { status: 503 })])
  expect((await said.handle.done).nodes.say).toMatchObject({ state: 'done', costUsd: 0.05 })
  const lost = speak(Array.from({ length: 8 }, () => new Response('<html>')))
  expect((await lost.handle.done).nodes.say).toMatchObject({
    state: 'failed',
    error: JOB_COPY.notAudio,
    costUsd: 0.05,
  })
  expect(lost.spent()).toEqual(said.spent())
})

test('a full disk is noticed before a result is paid for that it could not take', async () => {
  const { model, keys } = painter()
  const statfs = vi.spyOn(fsPromises, 'statfs')
  const restore = () => {
    statfs.mockRestore()
    syncBuiltinESMExports()
  }
  onTestFinished(restore)
  statfs.mockResolvedValue({ bavail: 100, bsize: 4096 } as StatsFs)
  syncBuiltinESMExports()
  const { nodes } = await start({ nodes: [paint('p')], models: [model] }).handle.done
  expect(nodes.p).toMatchObject({ state: 'failed', error: RUN_COPY.noRoom, costUsd: 0 })
  expect(keys).toEqual([])
})

test('credits pay what their meter says, and see a placeholder in place of the key', async () => {
  const { model, keys } = painter()
  const meter = () => ({ fetch: async () => new Response(), chargedUsd: () => 0.042 })
  const graph = { nodes: [paint('p')], models: [model] }
  const { handle, cwd } = start({ ...graph, credited: new Set(['openai']), meter })
  expect(await handle.done).toMatchObject({ costUsd: 0.042, creditUsd: 0.042 })
  expect(keys).toEqual(['cixcbzot-qmoaqxg'])
  const plan = planRun({
    ...{ ...graph, cwd, force: ['p'] },
    graph: { ...graph, edges: [] },
    hasKey: () => false,
    credit: () => true,
  })
  expect(await plan).toMatchObject({ usd: 0.042, creditUsd: 0.042, paidNodes: ['p'], missingKeys: [] })
})

describe('a node on another PC', () => {
  const where = 'pc:0b9dd3a4-6c8e-4a55-9a9d-2f1f6f1f6f1f'
  const graph = { nodes: [paint('p', {}, where)], keyFor: () => null }

  test('gives its results as if they were made here', async () => {
    const { handle, cwd, seen, spent } = start({
      ...graph,
      remote: async ({ pc, estimateUsd, note }) => {
        note(`${pc.slice(0, 4)} $${estimateUsd}`, '거실')
        return { images: [PNG], costUsd: 0.07 }
      },
    })
    expect((await handle.done).nodes.p).toMatchObject({
      state: 'done',
      costUsd: 0.07,
      pc: '거실',
      note: undefined,
    })
    expect(seen.map(({ nodes }) => nodes.p?.note)).toContain('0b9d $0.04')
    expect(spent()).toHaveLength(1)
    expect(statesOf(await start({ ...graph, cwd }).handle.done)).toEqual(['p cached'])
  })

  test.each([0.84, 0])(
    'that goes on with a clip after a stop is paid once, also when it then asks for $%f',
    async (costUsd) => {
      const film = { ...paint('clip', {}, where), kind: 'text_to_video' as const }
      const remote = vi.fn(async (_: RemoteNodeCall): Promise<RemoteResult> => ({ images: [PNG], costUsd }))
      const model = { ...painter().model, video: { estimate: () => 0.84 } } as unknown as ModelAdapter
      const pc = runPc({ models: [model], remote })
      onTestFinished(() => pc.clips.stop())
      remote.mockImplementationOnce(async ({ begun }) => {
        begun()
        throw new GivenUp('stopped')
      })
      const first = start({ nodes: [film], pc })
      expect((await first.handle.done).costUsd).toBe(0)
      expect(pc.spend.unfinishedClips('run1').clips).toBe(1)
      const next = start({ nodes: [film], pc, cwd: first.cwd, id: 'run2' })
      expect((await next.handle.done).costUsd).toBe(costUsd)
      expect(next.spent()).toEqual([{ runId: costUsd ? 'run2' : 'run1', nodeId: 'clip', usd: 0.84 }])
    },
  )

  test.each([
    ['working', 0.04],
    ['waiting', 0],
  ])('that is %s when this one is killed has cost $%f', async (state, usd) => {
    const remote = ({ begun }: RemoteNodeCall) => {
      if (state === 'working') begun()
      return new Promise<never>(() => {})
    }
    const pc = runPc({ models: [painter().model], remote: vi.fn(remote) })
    pc.spend.reserve({ runId: 'run1', sessionKey: 'chat' }, [{ nodeId: 'p', usd: 0.04 }])
    start({ nodes: graph.nodes, pc })
    await vi.waitFor(() => expect(pc.remote).toHaveBeenCalled())
    new ImageSpend(pc.core).closeInterruptedSteps([])
    expect([pc.spend.today(), pc.spend.todayWith([])]).toEqual([usd, usd])
  })

  test('needs a way to get there, and no key here', async () => {
    const { handle, cwd } = start(graph)
    expect((await handle.done).nodes.p?.error).toBe(RUN_COPY.noRemote)
    const { nodes } = graph
    const plan = { cwd, graph: { nodes, edges: [] }, models: [painter().model], hasKey: () => false }
    expect(await planRun(plan)).toMatchObject({ usd: 0.04, paidNodes: ['p'], missingKeys: [] })
  })
})

test('after a restart nothing is paid, and what is free is made', async () => {
  const nodes = [paint('a'), prompt('b')]
  const run = await start({ nodes, resumeOnly: true }).handle.done
  expect(run.nodes).toMatchObject({ a: { state: 'failed', error: JOB_COPY.resumed }, b: { state: 'done' } })
})

test('a clip that was being made again at a quit takes the place of the kept one', async () => {
  const mp4 = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
  const clips = [{ mediaType: 'video/mp4', data: mp4 }]
  const submit = vi.fn(async () => '{}')
  const poll = vi.fn(async (): Promise<JobPoll> => ({ state: 'done', clips }))
  const model: ModelAdapter = {
    ...{ ...painter().model, id: 'kling/film', output: 'video', params: {} },
    video: { modes: ['text'], priceSource: '', estimate: () => 1, submit, poll },
  }
  const nodes = [{ ...paint('clip'), kind: 'text_to_video' as const, model: model.id }]
  let now = 1000
  const pc = runPc({ models: [model], pollMs: 1, now: () => now++ })
  const { cwd, handle } = start({ nodes, pc })
  const [kept] = (await handle.done).nodes.clip?.files ?? []

  poll.mockResolvedValue({ state: 'running' })
  const forced = start({ nodes, pc, cwd, force: ['clip'] })
  await vi.waitFor(() => expect(poll.mock.calls.length).toBeGreaterThan(1))
  forced.handle.suspend()
  await forced.handle.done

  poll.mockResolvedValue({ state: 'done', clips })
  const { clip } = (await start({ nodes, pc, cwd, resumeOnly: true }).handle.done).nodes
  expect([clip?.state, clip?.files?.includes(kept ?? ''), submit.mock.calls.length]).toEqual([
    'done',
    false,
    2,
  ])
  expect(statesOf(await start({ nodes, pc, cwd }).handle.done)).toEqual(['clip cached'])
})

test('a program in a graph runs only when it was approved', async () => {
  const nodes: FlowNode[] = [
    { id: 'cube', kind: 'blender_image', params: { script: 'import bpy' }, where: 'local' },
  ]
  const errorOf = async (given: Partial<RunOptions>) =>
    (await start({ nodes, ...given }).handle.done).nodes.cube?.error
  expect(await errorOf({ allowCode: new Set(['ball']) })).toBe(RUN_COPY.codeNotApproved)
  expect(await errorOf({ resumeOnly: true })).toBe(RUN_COPY.codeNotResumed)
  expect(await errorOf({ allowCode: new Set(['cube']) })).toBe(BLENDER_COPY.missing)
  const plan = await planRun({
    cwd: tempFolder(),
    graph: { nodes, edges: [] },
    models: [],
    hasKey: () => true,
  })
  expect(plan).toMatchObject({ usd: 0, code: [{ node: 'cube', script: 'import bpy' }] })
})

testWith('ffmpeg')('a clip gets a poster, and a file of the person is no result', async () => {
  const cwd = tempFolder()
  writeClip(path.join(cwd, 'in.mp4'), ['red', 'blue'])
  const nodes: FlowNode[] = [
    { id: 'in', kind: 'video_input', params: { path: 'in.mp4' }, where: 'local' },
    { id: 'cut', kind: 'trim', params: { start: 1 }, where: 'local' },
    { id: 'alone', kind: 'concat', params: {}, where: 'local' },
  ]
  const edges = [edge('in>cut', 'video', 'video'), edge('in>alone', 'video', 'video')]
  const ffmpeg = () => ffmpegAt('ffmpeg')
  const { handle } = start({ cwd, nodes, edges, ffmpeg })
  const run = await handle.done
  expect(run.nodes).toMatchObject({ in: { state: 'done' }, alone: { state: 'done' } })
  expect([run.nodes.in?.files, run.nodes.alone?.files]).toEqual([undefined, undefined])
  const [clip = ''] = run.nodes.cut?.files ?? []
  expect(shownColors(thumbOf(path.join(cwd, '.pelmoria/image', clip)))).toEqual([['blue', 1]])
})

test.each([
  ['a model that is not there', { models: [] }, '모델을 찾을 수 없어요: openai/paint'],
  ['a missing key', { keyFor: () => null }, RUN_COPY.noKey('openai')],
])('%s fails its node', async (_, given, error) => {
  expect((await start({ nodes: [paint('p')], ...given }).handle.done).nodes.p?.error).toBe(error)
})
