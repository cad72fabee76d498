import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { type EngineEvent, type FlowGraph, SIGN_IN_FIRST } from '@pelmoria/contract'
import { createImageProviders, KLING_KEY } from '@pelmoria/stand-ins/image-providers'
import { expect, test, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { PIXEL } from '../../testing/pixel'
import { tempFolder } from '../../testing/temp-db'
import { testSealer } from '../../testing/test-sealer'
import type { EngineWorld } from '../assembly/engine-world'
import type { RoomServer } from '../rooms'
import { safeStorageVault } from '../vault'

const GRAPH: FlowGraph = {
  nodes: [
    {
      ...{ id: 'cup', kind: 'generate', model: 'openai/gpt-image-1-mini', where: 'cloud' },
      params: { prompt: 'a cup', quality: 'low' },
    },
    { id: 'save', kind: 'output', params: { name: 'cup', doc: '시안' }, where: 'local' },
  ],
  edges: [{ from: 'cup', to: 'save', port: 'image', type: 'image' }],
}

/**
 * The key file lies in the data folder, so a second engine opened on the same folder works with
 * the keys saved by the first.
 */
const keysIn = (dataDir: string) => safeStorageVault(path.join(dataDir, 'image-keys.json'), testSealer())

const open = async (deps: Partial<EngineWorld> = {}, dataDir = tempFolder()) => {
  const providers = createImageProviders()
  const engine = openEngine(dataDir, { imageFetch: providers.fetch, imageKeys: keysIn(dataDir), ...deps })
  const events: EngineEvent[] = []
  engine.onEvent((event) => events.push(event))
  const { key: sessionKey } = await engine.call('zun.history', {})
  return { engine, events, sessionKey, providers, dataDir }
}

test('a person makes a picture: key, graph, price, run, result, document', async () => {
  const { engine, events, sessionKey, providers, dataDir } = await open()
  const ad = { sessionKey, name: 'ad' }
  expect(await engine.call('image.list', { sessionKey })).toMatchObject({ graphs: [], runs: [], results: [] })
  expect(await engine.call('image.saveGraph', { ...ad, graph: GRAPH })).toMatchObject({
    graph: { name: 'ad' },
  })
  // A second save under a name in use answers with a conflict, even when the graph is the same. It
  // does not throw.
  expect(await engine.call('image.saveGraph', { ...ad, graph: GRAPH })).toMatchObject({ conflict: true })
  // The price is known without a key. The estimate names the missing key, whereas the run below
  // refuses to start.
  expect(await engine.call('image.estimate', ad)).toEqual({
    ...{ usd: 0.005, paidNodes: ['cup'], missingKeys: ['openai'] },
  })
  await expect(engine.call('image.run', ad)).rejects.toThrow('키가 없어요: openai')

  // A space inside the key or text that is not part of a key is refused. Spaces around a key are
  // cut off, as the request to the provider shows further below.
  for (const key of ['a b', '키: a'])
    await expect(engine.call('image.setKey', { provider: 'openai', key })).rejects.toThrow('키 모양')
  await engine.call('image.setKey', { provider: 'openai', key: ' sk-secret-key ' })
  const { models, keys } = await engine.call('image.models', {})
  expect(keys).toEqual([
    { provider: 'openai', set: true, source: 'byok' },
    { provider: 'google', set: false, source: 'byok' },
  ])
  expect(models.find(({ id }) => id === 'openai/gpt-image-1-mini')).toMatchObject({
    keySet: true,
    edits: true,
  })

  const { runId } = await engine.call('image.run', ad)
  // `image.run` returns while the picture is still being made, so the engine must count as busy
  // from here until the run is done.
  expect(engine.workingAlone()).toBe(true)
  // The limit is raised to ten seconds because `waitFor` gives up after one second by default.
  const ended = await vi.waitFor(async () => {
    const { runs, results, spend } = await engine.call('image.list', { sessionKey })
    expect(runs).toMatchObject([{ id: runId, status: 'done', costUsd: 0.005 }])
    return { results, spend }
  }, 10_000)
  expect(engine.workingAlone()).toBe(false)
  expect(ended.spend).toMatchObject({ todayUsd: 0.005, conversationUsd: 0.005 })
  const [result] = ended.results
  expect(result).toMatchObject({ nodeId: 'cup', preview: expect.any(String) })
  const picture = await engine.call('image.read', { sessionKey, file: result?.file ?? '' })
  expect(picture).toMatchObject({ mediaType: 'image/png' })

  // The next run replaces "outputs/ad/cup.png". The document must go on showing this run's picture.
  const docs = await engine.call('doc.list', { sessionKey })
  expect(docs.docs).toMatchObject([
    { name: '시안.md', markdown: expect.stringContaining(`](../image/${result?.file})`) },
  ])
  const told = events.map(({ type }) => type)
  expect(told).toEqual(expect.arrayContaining(['image.changed', 'image.run', 'doc.changed']))
  expect(providers.requests[0]?.key).toBe('sk-secret-key')
  // SQLite in WAL mode keeps recent writes in the "-wal" file, so a search of the database file
  // alone could miss the key. Reading as latin1 turns each byte into one character, which lets
  // binary files be searched for text.
  const written = ['engine.db', 'engine.db-wal', 'image-keys.json'].map((name) => path.join(dataDir, name))
  expect(
    written.filter(existsSync).filter((file) => readFileSync(file, 'latin1').includes('sk-secret')),
  ).toEqual([])
  expect(JSON.stringify(events)).not.toContain('sk-secret')
})

test('cards and runs of the last engine do not begin anything', async () => {
  const first = await open()
  const { engine, sessionKey, dataDir } = first
  // With a cap of 0, a run that costs anything needs an approval first. `image.run` therefore
  // returns an `approvalId`, and the approval is still open when the engine stops.
  await engine.call('image.setSettings', { dailyCapUsd: 0 })
  await engine.call('image.setKey', { provider: 'openai', key: 'sk-1' })
  await engine.call('image.saveGraph', { sessionKey, name: 'ad', graph: GRAPH })
  const { approvalId } = await engine.call('image.run', { sessionKey, name: 'ad' })
  await engine.stop()

  const second = await open({}, dataDir)
  // `open` has subscribed to the events before this start, so those sent during the start are
  // caught too.
  await second.engine.start()
  expect(second.events).toContainEqual({
    type: 'approval.decided',
    approval: expect.objectContaining({ id: approvalId, status: 'interrupted' }),
  })
  // `open` created new providers for the second engine, so this list holds its requests alone.
  expect(second.providers.requests).toEqual([])
})

test('results are shared into a room when signed in', async () => {
  const shareDocument = vi.fn(async () => ({ id: 'doc-1' }))
  const me = vi.fn(() => null as { userId: string; pcId: null } | null)
  // The fake has only the two methods that sharing needs here, hence the cast.
  const { engine, sessionKey, dataDir } = await open({
    roomServer: { me, shareDocument } as unknown as RoomServer,
  })
  // The picture is put straight into the results folder, so that sharing can be tested without a
  // run.
  const results = path.join(dataDir, 'assistant', '.pelmoria', 'image', 'results')
  mkdirSync(results, { recursive: true })
  writeFileSync(path.join(results, 'a.png'), Buffer.from(PIXEL.data, 'base64'))
  // The title is blank on purpose: the shared document must get the default title instead. The PNG
  // file arrives in its text as an embedded JPEG.
  const share = () =>
    engine.call('image.share', { sessionKey, roomId: 'room', files: ['results/a.png'], title: ' ' })
  await expect(share()).rejects.toThrow(SIGN_IN_FIRST)
  me.mockReturnValue({ userId: 'ann', pcId: null })
  expect(await share()).toEqual({ documentId: 'doc-1' })
  expect(shareDocument).toHaveBeenCalledWith({
    ...{ roomId: 'room', title: 'ImagePelmoria', speakers: [], kind: 'note' },
    body: expect.stringMatching(
      /^!\[a\.png\]\(data:image\/jpeg;base64,[^)]+\)\n\n_ImagePelmoria · ImagePelmoria_\n$/,
    ),
  })
})

const FILM: FlowGraph = {
  nodes: [
    {
      ...{ id: 'clip', kind: 'text_to_video', model: 'kling/kling-v3', where: 'cloud' },
      params: { prompt: 'rain' },
    },
  ],
  edges: [],
}

test.each(['stays', 'is deleted'])(
  'a clip that is being made at a quit is paid once, also when its graph %s',
  async (fate) => {
    const videoPoll = { videoPollMs: 5 }
    const { engine, sessionKey, providers, dataDir } = await open({ videoPoll })
    const film = { sessionKey, name: 'film' }
    providers.switches.clip = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
    // The clip never becomes ready for the first engine, so the stop is certain to fall into the
    // wait for it.
    providers.switches.rounds = Number.POSITIVE_INFINITY
    await engine.call('image.setKey', { provider: 'kling', key: KLING_KEY })
    await engine.call('image.saveGraph', { ...film, graph: FILM })
    await engine.call('image.run', film)
    // The order for a clip is sent as a POST, unlike the questions about its progress. A second
    // POST would mean a second payment.
    const submits = () => providers.requests.filter(({ method }) => method === 'POST')
    await vi.waitFor(() => expect(submits()).toHaveLength(1))
    await engine.stop() // stopped while the provider may not have answered yet

    // The file is removed between the two engines, so the next one finds a paid clip whose graph
    // is gone.
    if (fate === 'is deleted') rmSync(path.join(dataDir, 'assistant', '.pelmoria', 'image', 'film.json'))
    providers.switches.rounds = 0
    // `open` is not used here because it would create new providers. The same ones are needed for
    // their list of requests and for the clip ordered earlier.
    const next = openEngine(dataDir, { videoPoll, imageFetch: providers.fetch, imageKeys: keysIn(dataDir) })
    await next.start()
    await vi.waitFor(async () => {
      const { spend } = await next.call('image.list', { sessionKey })
      expect(spend?.todayUsd).toBe(0.84)
      // The estimate needs a graph, so the deleted one is saved again. Repeated rounds of
      // `waitFor` do no harm, since a conflict is returned and not thrown. The price of 0 shows
      // that the finished clip is found again for a newly saved graph.
      if (fate === 'is deleted') await next.call('image.saveGraph', { ...film, graph: FILM })
      expect(await next.call('image.estimate', film)).toMatchObject({ usd: 0, paidNodes: [] })
    })
    expect(submits()).toHaveLength(1)
    const isShown = async () => {
      const { runs, results } = await next.call('image.list', { sessionKey })
      // If the graph stays, a second run completes it at no cost, beside the paid one: 0 and 0.84.
      // If it is deleted, there is nothing to run again and only the paid run is listed.
      expect(runs.map(({ costUsd }) => costUsd).sort()).toEqual(fate === 'stays' ? [0, 0.84] : [0.84])
      expect(results).toMatchObject([{ nodeId: 'clip' }])
    }
    await vi.waitFor(isShown)
    const { messages } = await next.call('zun.history', {})
    const notes = messages.map(({ text }) => text)
    // The person is told of the continued wait in both cases. Only the last message differs: it
    // reports the end of a run, or just the finished clip when there is no graph to run.
    expect(notes).toContain('앱이 꺼진 사이 만들던 영상 1개를 이어서 기다려요')
    expect(notes.at(-1)).toMatch(
      fate === 'stays' ? /실행이 끝났어요 · 영상 1개 · \$0\.840/ : /영상 1개가 완성됐어요/,
    )
  },
)
