import { bounded, type Clock } from '../../core'
import type { PcJobServer, PcJobSide } from './pc-job-server'

const TRIES = 4
const PAUSE_MS = 3000
/** Enough for the largest encrypted box: 40 MB make 56 parts. */
const PARTS_MAX = 64
/** 1,000,000 characters of base64. The last part is shorter. */
const PART_BYTES = 750_000

export interface Waiting {
  clock: Clock
  signal: AbortSignal
}

/** Waits for this time, but at most until `wake` resolves or the signal is aborted. */
export const pause = (
  ms: number,
  waiting: Waiting,
  wake: Promise<unknown> = new Promise(() => {}),
): Promise<unknown> => bounded(wake, { ...waiting, ms }).catch(() => {}) // both mean the end of the pause

/** Repeats a failed call of the cloud. Large media take dozens of calls, and one failure must not lose them all. */
export const retry = async <T>(call: () => Promise<T>, waiting: Waiting): Promise<T> => {
  for (let tries = 1; ; tries++) {
    try {
      return await call()
    } catch (error) {
      if (tries === TRIES || waiting.signal.aborted) throw error
    }
    await pause(PAUSE_MS * tries, waiting)
  }
}

export const partCount = (box: Uint8Array): number => Math.ceil(box.length / PART_BYTES)

/** Uploads an encrypted request or answer in parts. It must have been announced to the cloud before. */
export const sendParts = async (
  server: PcJobServer,
  { id, side, box }: { id: string; side: PcJobSide; box: Uint8Array },
  waiting: Waiting,
): Promise<void> => {
  for (let seq = 0; seq < partCount(box); seq++) {
    waiting.signal.throwIfAborted()
    const part = box.subarray(seq * PART_BYTES, (seq + 1) * PART_BYTES)
    await retry(() => server.put(id, side, seq, part), waiting)
  }
}

/** Downloads the parts that are missing in `parts`, so a failed download can be continued. */
export const fetchParts = async (
  server: PcJobServer,
  { id, side, count }: { id: string; side: PcJobSide; count: number },
  parts: Uint8Array[],
): Promise<void> => {
  while (parts.length < Math.min(count, PARTS_MAX)) parts.push(await server.part(id, side, parts.length))
}
