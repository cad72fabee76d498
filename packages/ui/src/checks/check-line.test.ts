/*
 * Checks that the line of a yearly reminder names the year of its next run only when that is not
 * the current year.
 */
import type { CheckRow } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { checkLine } from './check-line'

test('a reminder that has come does not seem due on the same day again', () => {
  const year = new Date().getFullYear()
  // Months count from 0, so 5 is June.
  const at = new Date(year, 5, 1, 10).getTime()
  const row = { scheduleText: '0 10 1 6 *', enabled: true, lastRun: { at, status: 'done' } } as CheckRow
  expect(checkLine({ ...row, nextAt: new Date(year + 1, 5, 1, 10).getTime() })).toBe(
    `0 10 1 6 * · 마지막: 6/1 10:00 했어요 · 다음: ${year + 1}/6/1 10:00`,
  )
  expect(checkLine({ ...row, nextAt: at })).toMatch(/다음: 6\/1 10:00$/)
})
