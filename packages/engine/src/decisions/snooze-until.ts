/*
 * Turns a snooze choice into the time at which it ends.
 */
import type { Snooze } from '@pelmoria/contract'
import { localTime } from '../core'

const MORNING = 8
const EVENING = 18

/** Null for "this evening" when the evening has already begun. */
export const snoozeUntil = (choice: Snooze, now: number): number | null => {
  const today = (hour: number) => (localTime(now, 0, hour) > now ? localTime(now, 0, hour) : null)
  switch (choice) {
    case 'evening':
      return today(EVENING)
    case 'morning':
      return today(MORNING) ?? localTime(now, 1, MORNING)
    case 'week':
      // Next Monday: Sunday (0) gives 1 day, Wednesday (3) gives 5, and Monday's 0 becomes 7.
      return localTime(now, (8 - new Date(now).getDay()) % 7 || 7, MORNING)
  }
}
