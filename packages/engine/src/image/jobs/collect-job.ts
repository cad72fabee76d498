import { failureText } from '../../core'
import { ResultStore } from '../cache/result-store'
import { defaultSleep, type Sleep } from '../flow/default-sleep'
import type { CallContext, ModelAdapter } from '../flow/model-adapter'
import type { SpentUsd } from '../flow/spent-usd'
import { scrub } from '../keys/scrub'
import { joinVideoJob } from './join-video-job'
import { dropJob, type VideoJob } from './video-job'

interface CollectOptions {
  /** The conversation's folder. */
  cwd: string
  job: VideoJob
  /** The video model that makes it. */
  model: ModelAdapter
  ctx: CallContext
  now(): number
  sleep?: Sleep
  pollMs?: number
  /** Books what the job cost, unless somebody else has. */
  book(spent: SpentUsd): void
}

/** Waits for a saved job and stores its clips, where the next run of the node finds them. */
export const collectJob = async (options: CollectOptions): Promise<void> => {
  const { cwd, job, model, ctx, now, sleep = defaultSleep, pollMs, book } = options
  const { key, graph } = job
  try {
    if (!model.video) throw new Error(`${model.id} makes no videos`)
    const { videos, costUsd } = await joinVideoJob({
      ...{ cwd, key, now, sleep, pollMs, book, video: model.video },
      ...{ apiKey: ctx.key, fetch: ctx.fetch, signal: ctx.signal },
      start: async () => job,
      keepOnAbort: () => true,
    })
    const store = new ResultStore({ cwd, graphName: graph, key, preview: async () => null })
    await store.keep(videos)
    await store.writeManifest(costUsd, now())
    dropJob(cwd, key)
  } catch (error) {
    throw new Error(scrub(failureText(error), ctx.key))
  }
}
