/** The wait was called off. */
export class Stopped extends Error {
  override readonly name = 'Stopped'
}

/** The wait took too long. */
export class TimedOut extends Error {
  override readonly name = 'TimedOut'
}

/** Waits for the promise, but no longer than until the signal fires or the time is up. */
export const bounded = <T>(promise: Promise<T>, signal?: AbortSignal, limitMs?: number): Promise<T> => {
  if (signal?.aborted) {
    promise.catch(() => {}) // nobody waits for it any more
    return Promise.reject(new Stopped())
  }
  return new Promise<T>((resolve, reject) => {
    const release = () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', stop)
    }
    const giveUp = (why: Error) => {
      release()
      reject(why)
    }
    const stop = () => giveUp(new Stopped())
    const timer = limitMs === undefined ? undefined : setTimeout(() => giveUp(new TimedOut()), limitMs)
    signal?.addEventListener('abort', stop)
    promise.then(resolve, reject).finally(release)
  })
}
