import { errText } from './err-text'
import type { OpenedJob, ReceiverDeps } from './receiver-deps'
import { type PlannedJob, planJob, runJob } from './run-job'
import { WORKER_COPY } from './texts'
import type { PcJobAnswer } from './wire-records'

/** Runs another PC's job if this PC's person allows it. Undefined when no answer should be sent. */
export const answerJob = async (
  opened: OpenedJob,
  deps: ReceiverDeps,
): Promise<PcJobAnswer<string> | undefined> => {
  const { job } = opened
  if (!deps.images.deps.spend.settings().remote.accept) {
    await decline(opened, deps, 'not accepted')
    return undefined
  }
  try {
    const planned = await planJob(opened, deps)
    if (!(await askConsent(opened, planned, deps))) return undefined
    const status = await job.retry(() => deps.server.set(job.id, 'running'))
    // There must be no `await` between this check and the start of the run, or a cancellation could be missed.
    if (status === 'cancelled' || job.signal.aborted) return undefined
    return await runJob(opened, planned, deps)
  } catch (error) {
    return { v: 1, job: job.id, ok: false, error: errText(error) }
  } finally {
    deps.images.deps.spend.release(job.id) // does nothing if the job has run
  }
}

/**
 * Whether the person allows the job. One without a price or a download needs no question. Throws if only the download
 * of a model was declined, so that the sender gets the reason.
 */
const askConsent = async (
  opened: OpenedJob,
  { plan, downloadBytes }: PlannedJob,
  deps: ReceiverDeps,
): Promise<boolean> => {
  const { job, from, request } = opened
  const { server, questions, images, log, pcName } = deps
  const { usd, steps, creditUsd } = plan
  if (!(usd > 0) && downloadBytes === 0) return true
  if ((await job.retry(() => server.set(job.id, 'asking'))) === 'cancelled') return false

  const label = request.node.model ?? request.node.kind
  const summary =
    downloadBytes > 0
      ? WORKER_COPY.downloadSummary(from.name, label, downloadBytes)
      : WORKER_COPY.summary(from.name, label, usd, creditUsd !== undefined)
  const { id, signal } = job
  const verdict = await questions.run('', () =>
    images.remoteDecide({ job: id, from, request, usd, steps, summary, signal, downloadBytes }),
  )
  if (job.signal.aborted) return false
  if (verdict === 'run') return true
  if (downloadBytes === 0) {
    await decline(opened, deps, 'person')
    return false
  }
  log('image.job.declined', null, { job: job.id, why: 'download' })
  throw new Error(WORKER_COPY.downloadDeclined(pcName(), label, downloadBytes))
}

const decline = async ({ job }: OpenedJob, { server, log }: ReceiverDeps, why: string): Promise<void> => {
  // Tell the sender, which otherwise waits until its time limit.
  await job.retry(() => server.set(job.id, 'declined')).catch(() => {})
  log('image.job.declined', null, { job: job.id, why })
}
