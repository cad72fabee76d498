import { defaultSleep } from '../flow/default-sleep'
import type { ModelAdapter, VideoModelApi, VideoRequest } from '../flow/model-adapter'
import { joinVideoJob, type MadeVideos } from '../jobs/join-video-job'
import { forgetJob, keepJob, readJob, saveJob, type VideoJob } from '../jobs/video-job'
import { MODEL_COPY } from '../models/texts'
import { checkPrice } from './check-price'
import type { Execution } from './execution'

/** A submission carries up to 40 MB. An answer that takes longer than this will not come. */
const SUBMIT_MS = 10 * 60_000

/** The saved job of a node that makes clips, unless it belongs to another model. */
export const savedJob = ({ options, key, node, kind }: Execution): VideoJob | null => {
  const job = kind.modelOutput === 'video' ? readJob(options.cwd, key) : null
  return job?.model === node.model ? job : null
}

/** Has a video model make clips. The job outlives the run, so that nothing is submitted or paid twice. */
export const videoCall = async (
  execution: Execution,
  apiKey: string,
  { id, video }: ModelAdapter,
  request: VideoRequest,
): Promise<MadeVideos> => {
  if (!video) throw new Error(`${id} makes no videos`)
  const { options, key, signal, spending, keepsJobs, note, onLeftBehind } = execution
  const { cwd, fetch, now, sleep = defaultSleep, videoPollMs, jobs } = options
  return joinVideoJob({
    ...{ cwd, key, video, apiKey, fetch, now, sleep, signal, note, onLeftBehind },
    pollMs: videoPollMs,
    index: jobs,
    start: async () => savedJob(execution) ?? submit(execution, apiKey, video, request),
    keepOnAbort: keepsJobs,
    book: (spent) => {
      spending.usd += spent.usd
      spending.bookedUsd += spent.usd
      options.onNodeCost?.(spent)
    },
  })
}

const submit = async (
  execution: Execution,
  apiKey: string,
  video: VideoModelApi,
  request: VideoRequest,
): Promise<VideoJob> => {
  await checkPrice(execution) // a saved job that was to be waited for may be gone
  const { options, node, key } = execution
  const { id, cwd, name, by, sessionKey = null, fetch, now, jobs } = options
  const draft: VideoJob = {
    ...{ v: 1, key, model: node.model ?? '', job: '', submittedAt: now(), graph: name, nodeId: node.id },
    ...{ runId: id, sessionKey, by },
    estimateUsd: video.estimate(request.params, request.mode, { inputSeconds: request.inputSeconds }),
  }
  const signal = AbortSignal.timeout(SUBMIT_MS)
  try {
    // A folder or disk that takes no job is found out before there is one to pay for.
    saveJob(cwd, draft, jobs)
    const handle = await video.submit(request, { key: apiKey, fetch, signal })
    const job = { ...draft, job: handle, submittedAt: now() }
    keepJob(cwd, job, jobs)
    return job
  } catch (error) {
    forgetJob(cwd, key, jobs)
    throw signal.aborted ? new Error(MODEL_COPY.tooSlow) : error
  }
}
