import { useEffect, useReducer } from 'react'

const TICK_MS = 60_000

/** The time of this drawing. Another follows each minute, so that what tells an age grows older without events. */
export const useNow = (): number => {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    const timer = setInterval(redraw, TICK_MS)
    return () => clearInterval(timer)
  }, [])
  return Date.now()
}
