import type { CheckRow } from '@pelmoria/contract'
import { CHECKS_COPY } from './texts'

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** In local time, such as "3/7 09:05". */
export const when = (ms: number): string => {
  const date = new Date(ms)
  return `${date.getMonth() + 1}/${date.getDate()} ${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}

/** A check's schedule, its last run and its next one. */
export const checkLine = ({ scheduleText, running, lastRun, enabled, nextAt }: CheckRow): string => {
  const { last, next, status } = CHECKS_COPY
  return [
    scheduleText,
    running ? status.running : lastRun && `${last}: ${when(lastRun.at)} ${status[lastRun.status]}`,
    enabled && nextAt !== null && `${next}: ${when(nextAt)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
