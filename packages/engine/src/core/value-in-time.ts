import type { Clock } from './clock'

/** What the promise gives, or the substitute when it takes longer. The promise must not fail. */
export const valueInTime = <T>(
  clock: Clock,
  ms: number,
  value: Promise<T>,
  substitute: () => T,
): Promise<T> =>
  new Promise((resolve) => {
    const timer = clock.setTimeout(() => resolve(substitute()), ms)
    timer.unref?.()
    value.then((given) => {
      clock.clearTimeout(timer)
      resolve(given)
    })
  })
