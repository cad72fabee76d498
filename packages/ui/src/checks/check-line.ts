import type { CheckRow } from '@pelmoria/contract'
import { shortTime } from '../kit'
import { CHECKS_COPY } from './texts'

/**
 * Includes the year if it is not the current one: a reminder for a single day is next due a year later, once it has
 * run.
 */
const nextText = (at: number): string => {
  const year = new Date(at).getFullYear()
  return year === new Date().getFullYear() ? shortTime(at) : `${year}/${shortTime(at)}`
}

/** A check's schedule, its last run and its next one. */
export const checkLine = ({ scheduleText, running, lastRun, enabled, nextAt }: CheckRow): string => {
  const { last, next, status } = CHECKS_COPY
  return [
    scheduleText,
    running ? status.running : lastRun && `${last}: ${shortTime(lastRun.at)} ${status[lastRun.status]}`,
    enabled && nextAt !== null && `${next}: ${nextText(nextAt)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
