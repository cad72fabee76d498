import { defaultSleep } from '../flow/default-sleep'
import type { ModelAdapter, VideoModelApi, VideoRequest } from '../flow/model-adapter'
import { joinVideoJob } from '../jobs/join-video-job'
import { JOB_COPY } from '../jobs/texts'
import { dropJob, readJob, saveJob, type VideoJob, writeJob } from '../jobs/video-job'
import type { MadeVideos } from '../jobs/wait-for-job'
import { MODEL_COPY } from '../models/texts'
import type { Execution } from './execution'

/** A submission carries up to 40 MB. An answer that takes longer than this will not come. */
const SUBMIT_MS = 10 * 60_000

/** The saved job of a node, unless it belongs to another model. */
export const savedJob = ({ options, key, node }: Execution): VideoJob | null => {
  const job = readJob(options.cwd, key)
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
  { options, node, key }: Execution,
  apiKey: string,
  video: VideoModelApi,
  request: VideoRequest,
): Promise<VideoJob> => {
  const { id, cwd, name, by, sessionKey = null, resumeOnly, fetch, now, jobs } = options
  if (resumeOnly) throw new Error(JOB_COPY.resumed)
  const draft: VideoJob = {
    ...{ v: 1, key, model: node.model ?? '', job: '', submittedAt: now(), graph: name, nodeId: node.id },
    ...{ runId: id, sessionKey, by },
    estimateUsd: video.estimate(request.params, request.mode, { inputSeconds: request.inputSeconds }),
  }
  // A folder or disk that takes no job is found out before there is one to pay for.
  writeJob(cwd, draft)
  const signal = AbortSignal.timeout(SUBMIT_MS)
  try {
    const handle = await video.submit(request, { key: apiKey, fetch, signal })
    const job = { ...draft, job: handle, submittedAt: now() }
    saveJob(cwd, job, jobs)
    return job
  } catch (error) {
    dropJob(cwd, key)
    throw signal.aborted ? new Error(MODEL_COPY.tooSlow) : error
  }
}
