import { type Clock, systemClock } from './clock'

/** The signal was aborted during the wait. */
export class Stopped extends Error {
  override readonly name = 'Stopped'
}

/** The time limit was reached. */
export class TimedOut extends Error {
  override readonly name = 'TimedOut'
}

interface Bounds {
  signal?: AbortSignal
  ms?: number
  clock?: Clock
}

/** Waits for the promise. Rejects with `Stopped` if the signal aborts, and with `TimedOut` after `ms`. */
export const bounded = <T>(promise: Promise<T>, { signal, ms, clock = systemClock }: Bounds): Promise<T> => {
  if (signal?.aborted) {
    promise.catch(() => {}) // avoids an unhandled rejection
    return Promise.reject(new Stopped())
  }
  return new Promise<T>((resolve, reject) => {
    const release = () => {
      if (timer) clock.clearTimeout(timer)
      signal?.removeEventListener('abort', stop)
    }
    const giveUp = (why: Error) => {
      release()
      reject(why)
    }
    const stop = () => giveUp(new Stopped())
    const timer = ms === undefined ? undefined : clock.setTimeout(() => giveUp(new TimedOut()), ms)
    signal?.addEventListener('abort', stop)
    promise.then(resolve, reject).finally(release)
  })
}

/** Waits for `ms`. Rejects with `Stopped` as soon as the signal aborts. */
export const sleep = (ms: number, { signal, clock }: Omit<Bounds, 'ms'>): Promise<void> =>
  bounded(new Promise<void>(() => {}), { ms, signal, clock }).catch((end) => {
    if (!(end instanceof TimedOut)) throw end
  })
