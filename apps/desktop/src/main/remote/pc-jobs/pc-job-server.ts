/*
 * Exchanges jobs between an account's PCs by calling named database functions of the cloud and
 * reading their untyped answers into fixed shapes. A sender announces a job with its nonce and
 * number of parts, and the parts travel one by one as base64. The receiver claims the job, fetches
 * the parts and announces its result in the same way. Changes seen in the cloud reach the engine
 * through `onChange`, but only after `refresh` has found a signed-in user. Sending, claiming and
 * restarting throw until this PC is registered.
 */
import { type Fields, finite, records, text } from '@pelmoria/contract'
import type { PcJobPeer, PcJobRow, PcJobServer, PcJobSide, PcJobState, PcJobStatus } from '@pelmoria/engine'
import { Listeners } from '@pelmoria/engine/basics'
import type { CloudRpc } from '../cloud/rest'

/**
 * A PC's online state can be this old when it is shown.
 */
const PCS_TTL_MS = 60_000

interface PcJobServerOptions {
  rpc: CloudRpc
  userId(): string | null
  /** This PC's id; null until it is registered. */
  pcId(): string | null
  /** Whether this PC's key is loaded. */
  hasKey(): boolean
  wire: PcJobServer['wire']
  /** Calls the listener when jobs have changed. Returns the unsubscribe function. */
  realtime(listener: () => void): () => void
}

export const createPcJobServer = (options: PcJobServerOptions): CloudPcJobs => new CloudPcJobs(options)

/** Jobs between the account's PCs, through database functions of the cloud. */
class CloudPcJobs implements PcJobServer {
  readonly wire: PcJobServer['wire']
  private readonly rpc: CloudRpc
  private readonly listeners = new Listeners()
  /**
   * Must stay below `listeners`, since fields are initialised in order.
   */
  readonly onChange = this.listeners.add
  /**
   * One call for each PC id. A successful one stays here for good, so it is not repeated.
   */
  private readonly restarts = new Map<string, Promise<void>>()
  private peerCache: { pcs: PcJobPeer[]; userId: string | null; at: number } | undefined
  private unsubscribe: (() => void) | undefined

  constructor(private readonly options: PcJobServerOptions) {
    this.rpc = options.rpc
    this.wire = options.wire
  }

  /** Call this when the sign-in or the registration has changed. */
  refresh(): void {
    // Dropped even when the subscription stays, because a new registration can change the list.
    this.peerCache = undefined
    if (this.options.userId() === null) {
      this.stop()
    } else if (!this.unsubscribe) {
      this.unsubscribe = this.options.realtime(this.listeners.emit)
      // Changes from before the subscription were not announced, so the listeners are told to look
      // once now.
      this.listeners.emit()
    }
  }

  stop(): void {
    this.unsubscribe?.()
    this.unsubscribe = undefined
  }

  /**
   * Null unless a user is signed in, the key is loaded and the PC is registered.
   */
  me(): { pcId: string } | null {
    const { userId, hasKey, pcId } = this.options
    const id = userId() !== null && hasKey() ? pcId() : null
    return id ? { pcId: id } : null
  }

  async pcs(): Promise<PcJobPeer[]> {
    const userId = this.options.userId()
    // The list is stored under the user who was signed in when it was requested, so another
    // account never gets it. After 59 seconds it is still used, after 60 it is loaded again.
    if (this.peerCache?.userId === userId && Date.now() - this.peerCache.at < PCS_TTL_MS)
      return this.peerCache.pcs
    const pcs = records(await this.rpc('pc_job_pcs', {})).map(readPeer)
    this.peerCache = { pcs, userId, at: Date.now() }
    return pcs
  }

  /** Closes the jobs that an earlier process of this PC left open, once for each registration. */
  async restart(): Promise<void> {
    const pc = this.pcId()
    const call = this.restarts.get(pc) ?? this.rpc('pc_job_restart', { pc }).then(() => {})
    this.restarts.set(pc, call)
    // This handler only clears the entry. Callers hold `call` itself and still see the failure.
    call.catch(() => this.restarts.delete(pc)) // the next caller tries again
    return call
  }

  async send(job: { id: string; toPc: string; nonce: string; parts: number }): Promise<void> {
    const { id, toPc, nonce, parts } = job
    await this.rpc('pc_job_send', { id, from_pc: this.pcId(), to_pc: toPc, kind: 'image', nonce, parts })
  }

  async result({ id, nonce, parts }: { id: string; nonce: string; parts: number }): Promise<void> {
    await this.rpc('pc_job_result', { job: id, nonce, parts })
  }

  async put(job: string, dir: PcJobSide, seq: number, part: Uint8Array): Promise<void> {
    // The part may be a view into a larger buffer. Without its offset and length, the whole buffer
    // would be sent.
    const data = Buffer.from(part.buffer, part.byteOffset, part.length).toString('base64')
    await this.rpc('pc_job_put', { job, dir, seq, data })
  }

  /** Returns an empty part if the cloud has lost it; decrypting that fails. */
  async part(job: string, dir: PcJobSide, seq: number): Promise<Uint8Array> {
    return Buffer.from(text(await this.rpc('pc_job_part', { job, dir, seq })) ?? '', 'base64')
  }

  async claim(max: number): Promise<PcJobRow[]> {
    return records(await this.rpc('pc_job_claim', { pc: this.pcId(), max })).map(readRow)
  }

  async status(ids: readonly string[]): Promise<PcJobState[]> {
    return records(await this.rpc('pc_job_status', { ids })).map(readState)
  }

  async set(job: string, status: PcJobStatus): Promise<PcJobStatus> {
    // Returns the status that the cloud answers with, which need not be the requested one.
    return (await this.rpc('pc_job_set', { job, status })) as PcJobStatus
  }

  async cancel(job: string): Promise<void> {
    await this.rpc('pc_job_cancel', { job })
  }

  async close(job: string): Promise<void> {
    await this.rpc('pc_job_close', { job })
  }

  /**
   * Throws before anything is sent, whereas `me` reports the same state as null.
   */
  private pcId(): string {
    const id = this.options.pcId()
    if (!id) throw new Error('pc_not_registered')
    return id
  }
}

/**
 * Missing or mistyped fields become empty texts instead of errors, and only a real `true` counts
 * as online.
 */
const readPeer = ({ id, name, online, publicKeyB64 }: Fields): PcJobPeer => ({
  id: text(id) ?? '',
  name: text(name) ?? '',
  online: online === true,
  publicKeyB64: text(publicKeyB64) ?? '',
})

const readRow = ({ id, fromPc, toPc, reqNonce, reqParts }: Fields): PcJobRow => ({
  id: text(id) ?? '',
  fromPc: text(fromPc) ?? '',
  toPc: text(toPc) ?? '',
  reqNonce: text(reqNonce) ?? '',
  reqParts: finite(reqParts) ?? 0,
})

/** A status that this version does not know counts as running. */
const readState = ({ id, status, resNonce, resParts }: Fields): PcJobState => ({
  id: text(id) ?? '',
  status: status as PcJobStatus,
  resNonce: text(resNonce),
  resParts: finite(resParts),
})
