import { existsSync } from 'node:fs'
import path from 'node:path'
import type { EngineEvent, LocalImageStatus } from '@pelmoria/contract'
import { startModelHub } from '@pelmoria/stand-ins/model-hub'
import { writeUv } from '@pelmoria/stand-ins/python'
import { expect, onTestFinished, test, vi } from 'vitest'
import { writeInstalledImageWorker } from '../../testing/installed-image-worker'
import { openEngine } from '../../testing/open-engine'
import { tempFolder } from '../../testing/temp-db'
import { testSealer } from '../../testing/test-sealer'
import { testWith } from '../../testing/test-with'
import type { EngineWorld } from '../assembly/engine-world'
import { safeStorageVault } from '../vault'
import { LOCAL_MODELS, type LocalModel } from './local/catalog'

/**
 * Two bytes. The hub serves this buffer and the catalog entry states its length, and both must
 * agree: the entry carries no digest, so the download takes one from the hub's listing, and only
 * if the listed size matches.
 */
const INDEX = Buffer.from('{}')
/** The real catalog with one small file for each model. */
const MODELS = LOCAL_MODELS.map(
  (model): LocalModel => ({ ...model, sizes: ['64x48'], files: [['model_index.json', INDEX.length]] }),
)
const REPOS = Object.fromEntries(MODELS.map(({ repo }) => [repo, { 'model_index.json': INDEX }]))
const PC = { platform: 'linux', arch: 'x64', osRelease: '6', totalMemGb: 8 } as const

/**
 * A caller that passes `dataDir` can prepare the folder before the engine opens on it.
 */
const open = async (deps: EngineWorld['imageLocal'] = {}, dataDir = tempFolder()) => {
  const hub = await startModelHub(REPOS)
  // Registered right after the start, so the hub is closed even if opening the engine or a later
  // expectation fails.
  onTestFinished(async () => void (await hub.close()))
  const engine = openEngine(dataDir, {
    imageKeys: safeStorageVault(path.join(dataDir, 'image-keys.json'), testSealer()),
    modelFetch: hub.fetch,
    imageLocal: {
      host: PC,
      models: MODELS,
      // No GPU is found, which leads the installation to the 'cpu' device.
      probe: async () => ({ kind: 'none' }),
      // Without uv an install is refused. A test that wants one passes its own `uv`, which wins
      // because `deps` is spread last.
      uv: async () => null,
      ...deps,
    },
  })
  const told: LocalImageStatus[] = []
  engine.onEvent((event: EngineEvent) => {
    if (event.type === 'image.local') told.push(event.status)
  })
  const status = () => engine.call('image.local.status', {})
  const models = async () =>
    (await engine.call('image.models', {})).models.filter(({ where }) => where === 'local')
  return { engine, dataDir, told, status, models, hub }
}

testWith('python3', '/bin/sh')(
  'a person installs the runtime, draws with a model that comes by itself, and removes all',
  async () => {
    const uv = await writeUv(tempFolder())
    const { engine, dataDir, told, status, models } = await open({ uv: async () => uv })
    expect([await models(), (await status()).installed]).toEqual([[], null])
    // A download needs an installed runtime, so it is refused before anything is fetched.
    await expect(engine.call('image.local.download', { model: 'local/sd15' })).rejects.toThrow(
      '먼저 로컬 GPU 워커를',
    )

    await engine.call('image.local.install', {})
    // The first call returns as soon as the installation has begun, so this second one meets it
    // still running.
    await expect(engine.call('image.local.install', {})).rejects.toThrow('설치하거나 지우는 중이에요')
    await vi.waitFor(async () => expect((await status()).installed).toMatchObject({ device: 'cpu' }), 20_000)
    expect(told.some(({ phase, step }) => phase === 'installing' && step?.startsWith('1/4'))).toBe(true)
    // The gated model is absent, since it has neither weights nor a token. Two models remain, and
    // `others` must be empty.
    const [zImage, sd15, ...others] = await models()
    expect([zImage?.id, others, sd15?.keySet]).toEqual(['local/z-image-turbo', [], true])
    // The 2GB is fixed text from the catalog. The 0GB is computed from the two-byte file of this
    // test's catalog.
    expect(sd15?.note).toBe(
      '작고 가벼워요(2GB) · GPU 메모리가 적거나 CPU일 때 · GPU 없이 CPU로 돌아 아주 느려요 · 처음 쓸 때 0GB를 받아요 · 라이선스 CreativeML OpenRAIL-M',
    )

    const { key: sessionKey } = await engine.call('zun.history', {})
    const cat = {
      id: 'cat',
      kind: 'generate',
      model: 'local/sd15',
      where: 'local',
      params: { prompt: '고양이' },
    } as const
    await engine.call('image.saveGraph', { sessionKey, name: 'cat', graph: { nodes: [cat], edges: [] } })
    // Nothing has downloaded the model yet, so the run itself has to fetch the weights before it
    // draws.
    await engine.call('image.run', { sessionKey, name: 'cat' })
    await vi.waitFor(async () => {
      const { runs, results } = await engine.call('image.list', { sessionKey })
      expect(runs).toMatchObject([{ status: 'done', costUsd: 0 }])
      expect(results).toMatchObject([{ nodeId: 'cat' }])
    }, 20_000)
    // The status keeps the catalog's order, so the third entry is local/sd15.
    expect(await status()).toMatchObject({
      worker: 'ready',
      models: [{}, {}, { state: 'ready', error: null }],
    })

    // Removing a model halts the worker first, which is why its state goes from ready to stopped.
    await engine.call('image.local.removeModel', { model: 'local/sd15' })
    expect(await status()).toMatchObject({ worker: 'stopped', models: [{}, {}, { state: 'missing' }] })
    await engine.call('image.local.uninstall', {})
    expect(await models()).toEqual([])
    // The folders are checked only after the phase is idle again, because the call merely starts
    // the removal.
    await vi.waitFor(async () => expect((await status()).phase).toBe('idle'))
    expect(['image-worker', 'image-models'].map((name) => existsSync(path.join(dataDir, name)))).toEqual([
      false,
      false,
    ])
  },
)

// The second value replaces parts of the default PC. The empty one keeps the default `uv`, which
// finds nothing.
test.for<[string, EngineWorld['imageLocal'], string]>([
  ['this PC cannot run one', { host: { ...PC, platform: 'darwin' } }, 'Intel Mac에서는'],
  ['uv is missing', {}, 'uv가 없어요 — 먼저 uv를 설치해 주세요 (https://'],
])('no install begins where %s', async ([, pc, why]) => {
  const { engine, status } = await open(pc)
  await expect(engine.call('image.local.install', {})).rejects.toThrow(why)
  expect(await status()).toMatchObject({ phase: 'idle', installed: null, uv: false })
})

test('what a failed install has left can be removed', async () => {
  // The path is not null, so the install passes its first checks and its call succeeds. The
  // failure appears only later, in the status.
  const { engine, status } = await open({ uv: async () => 'no-such-program' })
  expect(await status()).toMatchObject({ removable: false })
  await engine.call('image.local.install', {})
  await vi.waitFor(async () => expect((await status()).error).toMatch('Python 준비에 실패했어요'))
  // `removable` looks at whether any of the folders exists, not at whether an installation was
  // completed.
  expect(await status()).toMatchObject({ installed: null, removable: true })
  await engine.call('image.local.uninstall', {})
  await vi.waitFor(async () => expect(await status()).toMatchObject({ phase: 'idle', removable: false }))
})

/**
 * The worker must be written before the engine opens, so that it finds a finished installation.
 */
const openInstalled = async () => {
  const dataDir = tempFolder()
  writeInstalledImageWorker(dataDir)
  return open({}, dataDir)
}

test('a model that needs a token is offered once one is kept; the status tells it once for several changes', async () => {
  const { engine, models, told } = await openInstalled()
  // In order: empty, a space inside, a hyphen, another prefix, a prefix with nothing after it, and
  // 3 + 198 = 201 characters, one more than the limit of 200.
  const tokens = ['', 'hf_a b', 'hf_a-b', 'sk_abc', 'hf_', `hf_${'a'.repeat(198)}`]
  for (const token of tokens)
    await expect(engine.call('image.local.setToken', { token })).rejects.toThrow(
      '토큰 모양이 아니에요 (hf_로',
    )
  expect((await models()).map(({ id }) => id)).toEqual(['local/z-image-turbo', 'local/sd15'])

  // The spaces around the token are dropped rather than refused.
  await engine.call('image.local.setToken', { token: ' hf_abc ' })
  const [flux] = await models()
  expect(flux).toMatchObject({
    id: 'local/flux-schnell',
    note: expect.stringContaining('GPU(RTX)에서 무료로'),
  })
  await engine.call('image.local.clearToken', {})
  await engine.call('image.local.setToken', { token: 'hf_abc' })
  // Three changes within the report delay give one event. It carries the state at the time of the
  // report, so the token cleared in between does not show.
  await vi.waitFor(() => expect(told.map(({ token }) => token)).toEqual([true]))
})

test('stopping one download leaves the others', async () => {
  const { engine, status, hub } = await openInstalled()
  const states = async () => (await status()).models.map(({ state }) => state)
  // One fault for each of the two downloads, which keeps both under way until they are cancelled.
  hub.faults.push({ stallAfter: 1 }, { stallAfter: 1 })
  for (const model of ['local/sd15', 'local/z-image-turbo'])
    await engine.call('image.local.download', { model })
  await engine.call('image.local.cancel', { model: 'local/sd15' })
  expect(await states()).toEqual(['missing', 'downloading', 'missing'])
  expect(engine.workingAlone()).toBe(true)
  // Without a model, the call cancels everything that is left.
  await engine.call('image.local.cancel', {})
  expect(await states()).toEqual(['missing', 'missing', 'missing'])
  await vi.waitFor(() => expect(engine.workingAlone()).toBe(false))
  // Only the full id counts; this is merely the name of the model's folder.
  await expect(engine.call('image.local.download', { model: 'sd15' })).rejects.toThrow(
    '그런 로컬 모델은 없어요',
  )
})
