// A program that has a model make a clip, and is killed at one of the steps that concern money. Without a step it goes on
// where the last one was killed.
import path from 'node:path'
import { createCore, openDb, systemClock } from '../src/core'
import { fileIndex } from '../src/image/jobs/job-index'
import { readJob } from '../src/image/jobs/video-job'
import { fetchThrough } from '../src/image/models/model-fetch'
import { FLOW_MODELS } from '../src/image/models/model-list'
import { directPixels } from '../src/image/pixels/direct-pixels'
import { startRun } from '../src/image/run/start-run'
import { ImageSpend } from '../src/image/spend/image-spend'

const [cwd = '', providers = '', step] = process.argv.slice(2)
const reach = (reached: string) => {
  if (reached === step) process.kill(process.pid, 'SIGKILL')
}

const db = openDb(path.join(cwd, 'engine.db'))
const core = createCore({ db, dataDir: cwd, pcId: 'pc', clock: systemClock, emit: () => {} })
const spend = new ImageSpend(core)
const index = fileIndex(path.join(cwd, 'video-jobs.json'))
const run = await startRun({
  ...{ cwd, name: 'film', force: [], by: 'ai', estimateUsd: 0, videoPollMs: 10 },
  id: step ?? 'resumed',
  prices: new Map([['clip', 1]]),
  resumeOnly: step === undefined,
  graph: {
    nodes: [
      { id: 'clip', kind: 'text_to_video', model: 'fal/wan-2.2', params: { prompt: 'rain' }, where: 'cloud' },
    ],
    edges: [],
  },
  models: FLOW_MODELS,
  keyFor: () => 'key',
  fetch: fetchThrough(providers),
  pixels: directPixels(),
  now: () => Date.now(),
  onChange: () => {},
  onNodeCost: (spent) => {
    reach('clip made')
    spend.record({ ...spent, sessionKey: 'chat', origin: 'here' })
    reach('price booked')
  },
  jobs: {
    ...index,
    add: (job) => {
      reach(readJob(cwd, job.key) ? 'job saved' : 'submitting')
      index.add(job)
    },
    remove: (...job) => {
      reach('clip stored')
      index.remove(...job)
    },
  },
}).done
console.log(
  JSON.stringify({ state: run.nodes.clip?.state, error: run.nodes.clip?.error, bookedUsd: spend.today() }),
)
db.close()
