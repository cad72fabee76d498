// A program that lets a model create a video, a song or a picture, and is killed at one of the steps that can cost money.
// Without a step, it continues where the last one was killed.
import path from 'node:path'
import type { FlowNode } from '@pelmoria/contract'
import { readJob } from '../src/image/jobs/clip-job'
import { fileIndex } from '../src/image/jobs/job-index'
import { fetchThrough } from '../src/image/models/model-fetch'
import { FLOW_MODELS } from '../src/image/models/model-list'
import { planRun } from '../src/image/run/plan-run'
import { startRun } from '../src/image/run/start-run'
import { runPc } from './run-pc'

const [cwd = '', providers = '', what = '', step] = process.argv.slice(2)
/**
 * SIGKILL cannot be caught, so no cleanup runs and the next start finds only what was already
 * stored. Without a step, no name matches and the program runs to its end.
 */
const killAt = (reached: string) => {
  if (reached === step) process.kill(process.pid, 'SIGKILL')
}

const NODES: Record<string, FlowNode> = {
  clip: { id: 'it', kind: 'text_to_video', model: 'fal/wan-2.2', params: { prompt: 'rain' }, where: 'cloud' },
  song: {
    id: 'it',
    kind: 'music',
    model: 'fal/elevenlabs-music',
    params: { prompt: 'rain' },
    where: 'cloud',
  },
  picture: {
    ...{ id: 'it', kind: 'generate', model: 'openai/gpt-image-1-mini', where: 'cloud' },
    params: { prompt: 'rain', quality: 'low' },
  },
}

const index = fileIndex(path.join(cwd, 'video-jobs.json'))
const ask = fetchThrough(providers)
const pc = runPc({
  ...{ models: FLOW_MODELS, pollMs: 10, dbFile: path.join(cwd, 'engine.db') },
  fetch: async (url, init) => {
    const answer = await ask(url, init)
    // The service has answered the POST, but the caller has not seen the answer yet. Requests with
    // another method pass.
    if (init?.method === 'POST') killAt('taken')
    return answer
  },
  index: {
    ...index,
    add: (job) => {
      index.add(job)
      // Dies only if readJob finds the job by its key after index.add has returned; otherwise the
      // run goes on.
      if (readJob(cwd, job.key)) killAt('job saved')
    },
    remove: (...job) => {
      // Comes before the removal, so a process killed here leaves the job in the index.
      killAt('clip stored')
      index.remove(...job)
    },
  },
})
/**
 * Bound, because the replacement below calls it without its object. The two kills around that call
 * separate a clip with no booked price from one whose price is booked.
 */
const recordClip = pc.spend.recordClip.bind(pc.spend)
pc.spend.recordClip = (...price) => {
  killAt('clip made')
  const paid = recordClip(...price)
  killAt('price booked')
  return paid
}
const dueUsd = () => pc.spend.todayWith([]) - pc.spend.today()

/**
 * Must be read before this process reserves or books anything, as it reports what the earlier
 * process left in engine.db.
 */
const leftUsd = { booked: pc.spend.today(), due: dueUsd() }
const graph = { nodes: [NODES[what] as FlowNode], edges: [] }
const { steps, prices, usd } = await planRun({ cwd, graph, models: FLOW_MODELS, hasKey: () => true })
// The reservation carries the id of the run started below. A run without a step reserves nothing
// here.
if (step) pc.spend.reserve({ runId: 'killed', sessionKey: 'chat' }, steps)
killAt('promised')
const { done } = startRun(
  {
    ...{ id: step ? 'killed' : 'resumed', sessionKey: 'chat', cwd, name: 'film', graph, force: [], by: 'ai' },
    ...{ estimateUsd: usd, prices, credited: new Set(), resumeOnly: step === undefined },
  },
  pc,
)
pc.clips.resume(pc.clips.readSavedJobs())
const run = await done
console.log(JSON.stringify({ leftUsd, state: run.nodes.it?.state, booked: pc.spend.today(), due: dueUsd() }))
await pc.clips.stop()
pc.core.db.close()
