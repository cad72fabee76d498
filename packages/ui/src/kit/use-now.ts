import { useReducer, useState } from 'react'
import { useInterval } from './use-timer'

const TICK_MS = 60_000

/** The time of this render. Renders again every minute, so that displayed ages stay current. */
export const useNow = (): number => {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useInterval(redraw, TICK_MS)
  return Date.now()
}

const midnight = () => new Date().setHours(0, 0, 0, 0)

/** The start of the local day. Renders again at midnight, so that no "today" is out of date. */
export const useToday = (): number => {
  const [today, setToday] = useState(midnight)
  useInterval(() => setToday(midnight), TICK_MS)
  return today
}
