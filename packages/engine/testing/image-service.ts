// The image service with its own folder and database, and a model "painter" whose price the test sets.
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { EngineEvent, FlowNode } from '@pelmoria/contract'
import { onTestFinished } from 'vitest'
import { bounded, type Core, createCore } from '../src/core'
import type { ModelAdapter } from '../src/image/flow/model-adapter'
import { fileIndex } from '../src/image/jobs/job-index'
import { directPixels } from '../src/image/pixels/direct-pixels'
import type { ImageDeps } from '../src/image/service/image-deps'
import { ImageService } from '../src/image/service/image-service'
import { ModelKeys } from '../src/image/service/model-keys'
import { ImageSpend } from '../src/image/spend/image-spend'
import { FakeClock } from './fake-clock'
import { PIXEL } from './pixel'
import { tempDb, tempFolder } from './temp-db'

const PNG = { mediaType: PIXEL.mediaType, data: Buffer.from(PIXEL.data, 'base64') }
export const PAINTER = 'openai/gpt-image-1-mini'

/** A node that costs as much as one call of the painter. */
export const paint = (id: string, params = {}): FlowNode => ({
  ...{ id, kind: 'generate', model: PAINTER, where: 'cloud' },
  params: { prompt: id, ...params },
})

/** `after` is a service that was killed. The new one uses its folders and database. */
export const openImageService = (
  given: Partial<ImageDeps> & { usd?: number; after?: { cwd: string; core: Core } } = {},
) => {
  const { usd = 0.1, after, ...deps } = given
  const { cwd, core: former } = after ?? { cwd: tempFolder() }
  const clock = new FakeClock(new Date(2026, 0, 5, 12).getTime())
  const events: EngineEvent[] = []
  const logged: [kind: string, detail: object][] = []
  const { db, dataDir } = former ?? { db: tempDb(), dataDir: tempFolder() }
  const core = createCore({ db, dataDir, pcId: 'pc', clock, emit: (event) => events.push(event) })
  const log: typeof core.log = (kind, _, detail) => logged.push([kind, detail])
  /** The approvals that were asked for. `answer` approves or refuses one. */
  const asked: { tool: string; summary: string; input: object; answer(agreed: boolean): void }[] = []
  /** The painter's calls end when `hold` resolves, or when their run is cancelled. */
  const painter = { calls: 0, hold: Promise.resolve() as Promise<unknown> }
  const model: ModelAdapter = {
    ...{ id: PAINTER, provider: 'openai', label: 'Painter', edits: true, maxInputImages: 4, params: {} },
    estimate: () => usd,
    async call(_, { signal }) {
      painter.calls++
      await bounded(painter.hold, { signal })
      return { images: [PNG], costUsd: usd }
    },
  }
  const store = { ready: async () => {}, has: () => true, get: () => 'the-key', set() {}, clear() {} }
  const sources = { get: () => 'byok' as const, set() {} }
  const fetch = async () => new Response()
  const service = new ImageService({
    ...{ emit: core.emit, clock, log, fetch, models: [model], pixels: directPixels() },
    keys: new ModelKeys({ store, sources, fetch, log }),
    spend: new ImageSpend(core),
    jobs: fileIndex(path.join(dataDir, 'video-jobs.json')),
    ask: (_, tool, summary, input) => {
      let answer = (_agreed: boolean): void => {}
      const done = new Promise<boolean>((resolve) => {
        answer = resolve
      })
      asked.push({ tool, summary, input, answer })
      return { id: `card-${asked.length}`, done, close: () => answer(false) }
    },
    notify: (_, text) => logged.push(['note', { text }]),
    ...deps,
  })
  onTestFinished(() => service.stop())
  /** Writes a graph file without validating it. */
  const write = (name: string, nodes: FlowNode[], title?: string) => {
    const folder = path.join(cwd, '.pelmoria', 'image')
    mkdirSync(folder, { recursive: true })
    writeFileSync(path.join(folder, `${name}.json`), JSON.stringify({ title, nodes, edges: [] }))
  }
  return { ...{ service, cwd, core, clock, events, logged, asked, painter, write } }
}
