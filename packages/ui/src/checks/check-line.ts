import type { CheckRow } from '@pelmoria/contract'
import { shortTime } from '../kit'
import { CHECKS_COPY } from './texts'

/** A check's schedule, its last run and its next one. */
export const checkLine = ({ scheduleText, running, lastRun, enabled, nextAt }: CheckRow): string => {
  const { last, next, status } = CHECKS_COPY
  return [
    scheduleText,
    running ? status.running : lastRun && `${last}: ${shortTime(lastRun.at)} ${status[lastRun.status]}`,
    enabled && nextAt !== null && `${next}: ${shortTime(nextAt)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
