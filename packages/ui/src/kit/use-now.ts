import { useEffect, useReducer, useState } from 'react'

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

const midnight = () => new Date().setHours(0, 0, 0, 0)

/** The start of the local day. Another drawing follows when the day ends, so that no "today" outlives it. */
export const useToday = (): number => {
  const [today, setToday] = useState(midnight)
  useEffect(() => {
    const timer = setInterval(() => setToday(midnight), TICK_MS)
    return () => clearInterval(timer)
  }, [])
  return today
}
