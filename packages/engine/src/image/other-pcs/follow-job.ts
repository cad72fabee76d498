import { isOneOf, VIDEO_MODEL_KINDS } from '@pelmoria/contract'
import { type Clock, cut, type Log } from '../../core'
import { GivenUp } from '../flow/given-up'
import type { MediaBytes } from '../flow/media-bytes'
import { PaidFailure } from '../flow/paid-failure'
import type { RemoteNodeCall, RemoteResult } from '../run/run-options'
import type { PcJobPeer, PcJobServer, PcJobState, PcJobStatus } from './pc-job-server'
import { REMOTE_COPY } from './texts'
import { fetchParts, pause, type Waiting } from './transfer'
import type { PcJobAnswer } from './wire-records'

const REMOTE_TIMES = {
  /** Interval between status requests. */
  pollMs: 2000,
  /** After this time, an unclaimed job waits on only if the other PC is online. */
  claimMs: 90_000,
  queueMs: 25 * 60_000,
  totalMs: 45 * 60_000,
  videoTotalMs: 90 * 60_000,
}
/**
 * This PC may have slept beyond the time limit, and the network returns a little later. Accept this many more failed
 * requests.
 */
const LATE_FAILURES_MAX = 30

export interface SenderDeps {
  server: PcJobServer
  clock: Clock
  log: Log
}

interface SentJob {
  id: string
  /** The PC that should run the node. */
  peer: PcJobPeer
  call: RemoteNodeCall
}

const ERROR_MAX = 400
const PARTIAL_MAX = 200

const NOTES: Partial<Record<PcJobStatus, (pc: string) => string>> = {
  asking: REMOTE_COPY.asking,
  claimed: REMOTE_COPY.running,
  running: REMOTE_COPY.running,
}

const FAILURES: Partial<Record<PcJobStatus, (pc: string) => string>> = {
  declined: REMOTE_COPY.declined,
  failed: REMOTE_COPY.failed,
  cancelled: () => REMOTE_COPY.cancelled,
}

/** Waits for another PC's answer. In any case the job is removed from the cloud afterwards. */
export const followJob = async (deps: SenderDeps, job: SentJob): Promise<RemoteResult> => {
  const { server } = deps
  try {
    return resultOf(await pollForAnswer(deps, job), job)
  } catch (error) {
    if (error instanceof GivenUp) await server.cancel(job.id).catch(() => {}) // also tells the other PC to stop
    throw error
  } finally {
    await server.close(job.id).catch(() => {}) // a job that remains in the cloud does no harm
  }
}

const resultOf = (answer: PcJobAnswer<MediaBytes> | undefined, { peer: { name } }: SentJob): RemoteResult => {
  if (!answer) throw new GivenUp(REMOTE_COPY.badAnswer(name))
  if (!answer.ok) throw new PaidFailure(`${name}: ${cut(answer.error, ERROR_MAX)}`, answer.costUsd ?? 0)
  const { images, costUsd, partial } = answer
  return { images, costUsd, ...(partial !== undefined && { partial: cut(partial, PARTIAL_MAX) }) }
}

/** Undefined if the answer cannot be read. */
const pollForAnswer = async (
  { server, clock }: SenderDeps,
  { id, peer, call: { signal, node, note, begun } }: SentJob,
): Promise<PcJobAnswer<MediaBytes> | undefined> => {
  const longestMs = isOneOf(VIDEO_MODEL_KINDS, node.kind) ? REMOTE_TIMES.videoTotalMs : REMOTE_TIMES.totalMs
  const startedAt = clock.now()
  const parts: Uint8Array[] = []
  let status: PcJobStatus = 'queued'
  let lateFailures = 0

  for (;;) {
    if (signal.aborted) throw new GivenUp(REMOTE_COPY.cancelled)
    const state = await stateOf(server, id)
    if (state && state.status !== status) {
      status = state.status
      const noteFor = NOTES[status]
      if (noteFor) note(noteFor(peer.name))
      if (status === 'running' || status === 'done') begun()
    }
    const failure = FAILURES[status]
    if (failure) throw new GivenUp(failure(peer.name))

    if (state?.status === 'done' && state.resNonce && state.resParts) {
      const { resNonce: nonce, resParts: count } = state
      // Missing parts are fetched after the next status request.
      if (await succeeds(fetchParts(server, { id, side: 'res', count }, parts))) {
        const sealed = { nonce, parts, peer: peer.publicKeyB64, job: id }
        return server.wire('openAnswer', sealed).catch(() => undefined)
      }
    }

    const waitedMs = clock.now() - startedAt
    if (state && !(await mayBeClaimed(server, peer, state, waitedMs))) {
      throw new GivenUp(REMOTE_COPY.offline(peer.name))
    }
    if (waitedMs > longestMs) {
      const isUnfinished = state !== undefined && state.status !== 'done'
      lateFailures += 1
      if (isUnfinished || lateFailures > LATE_FAILURES_MAX) throw new GivenUp(REMOTE_COPY.late(peer.name))
    }
    await untilNextRequest(server, { clock, signal })
  }
}

const succeeds = (transfer: Promise<void>): Promise<boolean> =>
  transfer.then(
    () => true,
    () => false,
  )

/** Whether the other PC has claimed the job or can still claim it. */
const mayBeClaimed = async (
  server: PcJobServer,
  { id }: PcJobPeer,
  { status }: PcJobState,
  waitedMs: number,
): Promise<boolean> => {
  if ((status !== 'queued' && status !== 'sending') || waitedMs <= REMOTE_TIMES.claimMs) return true
  if (waitedMs > REMOTE_TIMES.queueMs) return false
  const pcs = await server.pcs().catch(() => [])
  return pcs.some((pc) => pc.id === id && pc.online)
}

/** The job's state; undefined while the cloud is unreachable. */
const stateOf = (server: PcJobServer, id: string): Promise<PcJobState | undefined> =>
  server.status([id]).then(
    ([state]) => state ?? { id, status: 'queued' },
    () => undefined,
  )

/** Waits until the next status request is due, or until the cloud reports a change. */
const untilNextRequest = async (server: PcJobServer, waiting: Waiting): Promise<void> => {
  let unsubscribe = () => {}
  const changed = new Promise<void>((resolve) => {
    unsubscribe = server.onChange(resolve)
  })
  await pause(REMOTE_TIMES.pollMs, waiting, changed)
  unsubscribe()
}
