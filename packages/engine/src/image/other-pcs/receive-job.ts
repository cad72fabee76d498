/*
 * Takes a claimed job from its encrypted request to its uploaded answer. The sender is checked
 * first, then the request is downloaded and opened, `answerJob` does the work, and the result is
 * sealed and sent. Meanwhile `job.watch` polls for a cancellation, which reaches these steps
 * through the job's signal.
 */
import { mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { isUuid } from '@pelmoria/contract'
import { Stopped } from '../../core'
import { answerJob } from './answer-job'
import { errText } from './err-text'
import type { PcJobPeer } from './pc-job-server'
import type { ReceivedJob } from './received-job'
import type { OpenedJob, ReceiverDeps } from './receiver-deps'
import { WORKER_COPY } from './texts'
import { fetchParts, partCount, sendParts } from './transfer'
import type { PcJobAnswer } from './wire-records'

/** Handles a claimed job up to its answer. Throws when the job counts as failed. */
export const receiveJob = async (job: ReceivedJob, deps: ReceiverDeps): Promise<void> => {
  const { server, log, dir } = deps
  const { id, row, signal } = job
  const refuse = async (why: string): Promise<void> => {
    await job.retry(() => server.set(id, 'failed')).catch(() => {}) // otherwise the sender waits until its time limit
    log('image.job.refused', null, { job: id, why })
  }
  const pcs = await job.retry(() => server.pcs())
  const me = server.me()?.pcId
  const from = pcs.find((pc) => pc.id === row.fromPc && pc.id !== me)
  // This comes before any download, and the id must be a UUID because it becomes a folder name
  // below.
  if (!me || !from || row.toPc !== me || !isUuid(id)) return refuse('unknown sender')

  const inputs = path.join(dir, 'inputs', id)
  const stopWatching = job.watch()
  try {
    const request = await openRequest(job, { from, me, inputs }, deps)
    // The `await` keeps the cleanup in `finally` from starting before the refusal is reported.
    if (!request) return await refuse('seal')
    const answer = await answerJob({ job, from, request }, deps)
    // The sender may have cancelled during the work, and then nothing is uploaded.
    signal.throwIfAborted()
    if (answer) await sendAnswer(job, from, answer, deps)
  } catch (error) {
    // A cancellation by the sender ends quietly. An abort with `Stopped`, which `quit` sets when
    // no run is attached, is thrown on to the caller.
    const isCancelledBySender = signal.aborted && !(signal.reason instanceof Stopped)
    if (!isCancelledBySender) throw error
  } finally {
    stopWatching()
    await rm(inputs, { recursive: true, force: true })
  }
}

const openRequest = async (
  job: ReceivedJob,
  { from, me, inputs }: { from: PcJobPeer; me: string; inputs: string },
  { server }: ReceiverDeps,
): Promise<OpenedJob['request'] | undefined> => {
  const { id, reqParts: count, reqNonce: nonce } = job.row
  // The list lives outside the retried call. If part 5 fails after parts 0 to 4 arrived, the next
  // try asks for part 5.
  const parts: Uint8Array[] = []
  await job.retry(() => fetchParts(server, { id, side: 'req', count }, parts))
  await mkdir(inputs, { recursive: true })
  const want = { job: id, from: from.id, to: me }
  return server.wire('openRequest', { nonce, parts, peer: from.publicKeyB64, want, dir: inputs })
}

const sendAnswer = async (
  job: ReceivedJob,
  { publicKeyB64: peer }: PcJobPeer,
  answer: PcJobAnswer<string>,
  { server, clock, log, pcName }: ReceiverDeps,
): Promise<void> => {
  const { id, signal } = job
  let sent = answer
  // If sealing fails, for example because the files are too large, a small failure answer goes out
  // instead. It keeps the cost, so the sender still learns what was spent.
  const { box, nonce } = await server.wire('sealAnswer', { answer, peer }).catch((error: unknown) => {
    sent = {
      v: 1,
      job: id,
      ok: false,
      error: WORKER_COPY.tooBig(pcName(), errText(error)),
      costUsd: answer.costUsd,
    }
    return server.wire('sealAnswer', { answer: sent, peer })
  })
  await job.retry(() => server.result({ id, nonce, parts: partCount(box) }))
  await sendParts(server, { id, side: 'res', box }, { clock, signal })
  log('image.job.answered', null, { job: id, ok: sent.ok })
}
