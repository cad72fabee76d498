import { useEffect, useEffectEvent } from 'react'

/** Calls `run` again and again after this time, while `on`. */
export const useInterval = (run: () => unknown, ms: number, on = true): void => {
  const tick = useEffectEvent(run)
  useEffect(() => {
    if (!on) return
    const timer = setInterval(() => tick(), ms)
    return () => clearInterval(timer)
  }, [ms, on])
}
