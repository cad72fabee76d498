import { setTimeout as delay } from 'node:timers/promises'

/** Waits; fails with "cancelled" once the signal has fired. */
export type Sleep = (ms: number, signal: AbortSignal) => Promise<void>

export const defaultSleep: Sleep = (ms, signal) =>
  delay(ms, undefined, { signal }).catch(() => {
    throw new Error('cancelled')
  })
