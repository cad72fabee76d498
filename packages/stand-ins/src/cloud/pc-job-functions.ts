/*
 * Passes jobs between the PCs of one account. The sender creates a job and uploads its request in
 * parts; the last part queues it, and the receiving PC claims it. The receiver announces the size
 * of its result and then uploads the parts, and the last one marks the job as done. Status changes
 * go through `setStatus`, which also notifies the account's open streams.
 */
import type { Fields } from './http'
import type { PcJob } from './pc-jobs'
import { type CloudState, databaseError, type Functions, pcOf } from './state'

const OPEN_MAX = 20
const ONLINE_MS = 90_000
const ENDED = ['done', 'declined', 'failed', 'cancelled']

const hasEnded = ({ status }: PcJob): boolean => ENDED.includes(status)

export const pcJobFunctions = (state: CloudState): Functions => {
  const { pcs, pcJobs, changes } = state
  const { rows } = pcJobs

  // A job of another account gives the same error as an unknown id.
  const jobOf = ({ job }: Fields, userId: string): PcJob => {
    const row = rows.find(({ id, userId: owner }) => id === job && owner === userId)
    if (!row) throw databaseError('unknown_job', 'P0002')
    return row
  }
  /** Sets the status, unless the job has ended, and reports the change to all PCs of the job's account. */
  const setStatus = (job: PcJob, status: string): void => {
    // An ended status is final: cancelling a job that is done leaves it done. The notice is sent
    // all the same.
    if (!hasEnded(job)) job.status = status
    changes.send({ t: 'pc_jobs', op: 'UPDATE', room_id: null }, [job.userId])
  }
  // A PC that was never seen parses to NaN, and the comparison with NaN is false, so it counts as
  // offline. One seen 89 seconds ago is online, and one seen 90 seconds ago is not.
  const isOnline = (name: string, seenAt: string | null): boolean =>
    !pcJobs.off.includes(name) && Date.now() - Date.parse(seenAt ?? '') < ONLINE_MS

  return {
    pc_job_pcs: (_, { userId }) =>
      pcs
        .filter((pc) => pc.user_id === userId)
        .map(({ id, name, last_seen_at, host_public_key }) => ({
          ...{ id, name, online: isOnline(name, last_seen_at), publicKeyB64: host_public_key },
        })),
    pc_job_send: ({ id, from_pc, to_pc, nonce, parts }, user) => {
      const { userId } = user
      const open = rows.filter((job) => job.userId === userId && !hasEnded(job))
      // The limit covers the whole account, not one PC: with 20 open jobs, the next is refused
      // until one ends or is closed.
      if (open.length >= OPEN_MAX) throw databaseError('rate_limited')
      const job: PcJob = {
        ...{ id: String(id), userId, from: pcOf(state, from_pc, user).id, to: pcOf(state, to_pc, user).id },
        status: 'sending',
        req: { nonce: String(nonce), count: Number(parts), parts: [] },
        res: { nonce: null, count: null, parts: [] },
      }
      rows.push(job)
      // The status is already "sending"; this call is here for the notice.
      setStatus(job, 'sending')
    },
    pc_job_put: (args, { userId }) => {
      const job = jobOf(args, userId)
      const side = args.dir === 'res' ? 'res' : 'req'
      const { parts, count } = job[side]
      parts[Number(args.seq)] = String(args.data)
      // Counts the filled slots, because parts may arrive out of order. With a count of 3, parts 0
      // and 2 give an array of length 3 but only two keys. A result's count is null until
      // `pc_job_result` sets it, so that call must come before the last part.
      if (Object.keys(parts).length === count) setStatus(job, side === 'res' ? 'done' : 'queued')
    },
    pc_job_claim: ({ pc, max }, user) => {
      const { id: to } = pcOf(state, pc, user)
      // New jobs are added at the end, so the oldest are claimed first.
      const claimed = rows.filter((job) => job.to === to && job.status === 'queued').slice(0, Number(max))
      // The status changes before the reply, so a second claim does not return the same jobs.
      for (const job of claimed) setStatus(job, 'claimed')
      return claimed.map(({ id, from, req }) => ({
        ...{ id, fromPc: from, toPc: to, reqNonce: req.nonce, reqParts: req.count },
      }))
    },
    pc_job_part: (args, { userId }) => {
      const side = args.dir === 'res' ? 'res' : 'req'
      const part = jobOf(args, userId)[side].parts[Number(args.seq)]
      if (part === undefined) throw databaseError('unknown_part', 'P0002')
      // Stringified here because the server sends a plain string unchanged, and the reply must be
      // JSON. Damage affects just this reply: "AbC" is read as "BbC", but the stored part stays
      // intact.
      return JSON.stringify(
        pcJobs.damaged === side ? part.replace(/^./, (c) => (c === 'A' ? 'B' : 'A')) : part,
      )
    },
    pc_job_status: ({ ids }, { userId }) =>
      rows
        .filter((job) => job.userId === userId && Array.isArray(ids) && ids.includes(job.id))
        .map((job) => {
          // The result's nonce and count stay null until all of its parts have arrived.
          const { nonce, count } = job.status === 'done' ? job.res : { nonce: null, count: null }
          return { id: job.id, status: job.status, resNonce: nonce, resParts: count }
        }),
    pc_job_set: (args, { userId }) => {
      const job = jobOf(args, userId)
      setStatus(job, String(args.status))
      return JSON.stringify(job.status)
    },
    pc_job_result: (args, { userId }) => {
      const { res } = jobOf(args, userId)
      res.nonce = String(args.nonce)
      res.count = Number(args.parts)
    },
    pc_job_cancel: (args, { userId }) => setStatus(jobOf(args, userId), 'cancelled'),
    pc_job_close: (args, { userId }) => {
      const job = jobOf(args, userId)
      // The job is removed first; passing its own status then changes nothing and just sends the
      // notice.
      rows.splice(rows.indexOf(job), 1)
      setStatus(job, job.status)
    },
    pc_job_restart: ({ pc }, user) => {
      const { id } = pcOf(state, pc, user)
      // After a restart, work that the PC had taken on fails and jobs that it sent are cancelled.
      // Jobs still queued for it stay queued, so it can claim them later.
      for (const job of rows) {
        if (job.to === id && ['claimed', 'asking', 'running'].includes(job.status)) setStatus(job, 'failed')
        if (job.from === id) setStatus(job, 'cancelled')
      }
    },
  }
}
