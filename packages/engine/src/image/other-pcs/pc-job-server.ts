import type { RunWireJob } from './wire-jobs'

export const PC_JOB_END = ['done', 'declined', 'failed', 'cancelled'] as const
export type PcJobStatus =
  'sending' | 'queued' | 'claimed' | 'asking' | 'running' | (typeof PC_JOB_END)[number]

/** A PC of the account. */
export interface PcJobPeer {
  id: string
  name: string
  online: boolean
  publicKeyB64: string
}

/** A job that this PC has claimed. */
export interface PcJobRow {
  id: string
  fromPc: string
  toPc: string
  reqNonce: string
  /** Number of the request's parts. */
  reqParts: number
}

/** The state of a job. */
export interface PcJobState {
  id: string
  status: PcJobStatus
  /** Set once there is an answer: its nonce and its number of parts. */
  resNonce?: string
  resParts?: number
}

/** The request or the response of a job. */
export type PcJobSide = 'req' | 'res'

/** The cloud's mailbox for jobs between the PCs of one account. It stores encrypted boxes in parts. */
export interface PcJobServer {
  /** This PC; null while it cannot take part. */
  me(): { pcId: string } | null
  /** All PCs of the account, from a cache of at most one minute. */
  pcs(): Promise<PcJobPeer[]>
  /** Encodes, encrypts and decrypts records with this PC's key, on a worker thread. */
  wire: RunWireJob
  /** Closes the jobs that an earlier process of this PC left open. Await it once before sending or claiming. */
  restart(): Promise<void>
  /** Announces a request. Its parts follow. */
  send(job: { id: string; toPc: string; nonce: string; parts: number }): Promise<void>
  /** Announces an answer. Its parts follow. */
  result(job: { id: string; nonce: string; parts: number }): Promise<void>
  put(id: string, side: PcJobSide, seq: number, part: Uint8Array): Promise<void>
  part(id: string, side: PcJobSide, seq: number): Promise<Uint8Array>
  claim(max: number): Promise<PcJobRow[]>
  status(ids: readonly string[]): Promise<PcJobState[]>
  /** Returns the resulting status: a cancelled job remains cancelled. */
  set(id: string, status: PcJobStatus): Promise<PcJobStatus>
  cancel(id: string): Promise<void>
  /** Removes the job from the cloud. */
  close(id: string): Promise<void>
  /** Subscribes to changes of all jobs; returns the unsubscribe function. */
  onChange(listener: () => void): () => void
}
