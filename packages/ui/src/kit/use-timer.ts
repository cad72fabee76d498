import { useEffect, useEffectEvent } from 'react'

/**
 * Calls `run` after this time, unless `during` changes first. While that is falsy, no time runs. `run` gets the `during`
 * whose time has ended: a newer one may have been set at that very moment.
 */
export const useTimeout = (run: (ended: unknown) => unknown, ms: number, during: unknown = true): void => {
  const expire = useEffectEvent(run)
  useEffect(() => {
    if (!during) return
    const timer = setTimeout(() => expire(during), ms)
    return () => clearTimeout(timer)
  }, [ms, during])
}

/** Calls `run` every `ms` milliseconds while `on`. */
export const useInterval = (run: () => unknown, ms: number, on = true): void => {
  const tick = useEffectEvent(run)
  useEffect(() => {
    if (!on) return
    const timer = setInterval(() => tick(), ms)
    return () => clearInterval(timer)
  }, [ms, on])
}
