import { setTimeout as delay } from 'node:timers/promises'

/** Waits. Rejects with "cancelled" when the signal is aborted. */
export type Sleep = (ms: number, signal: AbortSignal) => Promise<void>

export const defaultSleep: Sleep = (ms, signal) =>
  delay(ms, undefined, { signal }).catch(() => {
    throw new Error('cancelled')
  })
