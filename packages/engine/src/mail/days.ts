/*
 * Works out local days from timestamps, so results depend on the time zone of the process.
 */
import { localTime } from '../core'

export const dayStart = (time: number): number => localTime(time, 0)

/** The local date, such as "2026-03-09". */
export const dayKey = (time: number): string => {
  const date = new Date(time)
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((n) => String(n).padStart(2, '0'))
    .join('-')
}
