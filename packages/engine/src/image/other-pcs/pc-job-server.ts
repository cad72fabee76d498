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
  /** How many parts the request has. */
  reqParts: number
}

/** How far a job is. */
export interface PcJobState {
  id: string
  status: PcJobStatus
  /** These two come with the answer. */
  resNonce?: string
  resParts?: number
}

/** The request or the response of a job. */
export type PcJobSide = 'req' | 'res'

/** The cloud's mailbox for jobs between the PCs of one account. It holds sealed boxes, which travel in parts. */
export interface PcJobServer {
  /** This PC, while it can take part. */
  me(): { pcId: string } | null
  /** All PCs of the account; up to a minute old. */
  pcs(): Promise<PcJobPeer[]>
  /** Packs, seals and opens records, with this PC's key and without holding up the engine. */
  wire: RunWireJob
  /** Ends what an earlier process of this PC left behind; once for each process. Await it before sending or claiming. */
  restart(): Promise<void>
  /** Announces a request, whose parts follow. */
  send(job: { id: string; toPc: string; nonce: string; parts: number }): Promise<void>
  /** Announces an answer, whose parts follow. */
  result(job: { id: string; nonce: string; parts: number }): Promise<void>
  put(id: string, side: PcJobSide, seq: number, part: Uint8Array): Promise<void>
  part(id: string, side: PcJobSide, seq: number): Promise<Uint8Array>
  claim(max: number): Promise<PcJobRow[]>
  status(ids: readonly string[]): Promise<PcJobState[]>
  /** Gives the status that holds after the call: a job that was cancelled stays so. */
  set(id: string, status: PcJobStatus): Promise<PcJobStatus>
  cancel(id: string): Promise<void>
  /** The cloud forgets the job. */
  close(id: string): Promise<void>
  /** Calls back after changes of any job; returns the removal. */
  onChange(listener: () => void): () => void
}
