import { defaultSleep } from '../flow/default-sleep'
import type { CallContext } from '../flow/model-adapter'
import { MODEL_COPY } from './texts'

const FAILURES_MAX = 8

export interface PollTimes {
  waitMs: number
  pollMs: number
}

export type WorkState<T> =
  { state: 'running' } | { state: 'failed'; error: string } | { state: 'done'; result: T }

/** Retries a failed request about a job that costs money. Throws after too many failures in a row. */
export const retryPaidRequest = async <T>(
  request: () => Promise<T>,
  { signal, sleep = defaultSleep }: CallContext,
  pollMs: number,
): Promise<T> => {
  for (let failures = 1; ; failures++) {
    try {
      return await request()
    } catch (error) {
      if (signal.aborted || failures >= FAILURES_MAX) throw error
    }
    await sleep(pollMs, signal)
  }
}

/** Polls work that a provider does in the background. */
export const waitForWork = async <T>(
  readState: () => Promise<WorkState<T>>,
  context: CallContext,
  { waitMs, pollMs }: PollTimes,
): Promise<T> => {
  const { signal, sleep = defaultSleep } = context
  const deadline = Date.now() + waitMs
  for (;;) {
    const work = await retryPaidRequest(readState, context, pollMs)
    if (work.state === 'done') return work.result
    if (work.state === 'failed') throw new Error(work.error)
    if (Date.now() > deadline) throw new Error(MODEL_COPY.tooSlow)
    await sleep(pollMs, signal)
  }
}
