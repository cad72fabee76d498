/*
 * Checks both formatters against a fixed local time, 23:30 on 1 March 2026.
 */
import { expect, test } from 'vitest'
import { dateText, untilText } from './until-text'

test.each([
  [1, 23, 59, '23:59', '23:59'],
  [2, 9, 5, '내일 09:05', '3월 2일(월) 09:05'],
  [4, 0, 0, '3월 4일(수) 00:00', '3월 4일(수) 00:00'],
])('March %i at %i:%i', (day, hour, minute, ...texts) => {
  const now = new Date(2026, 2, 1, 23, 30).getTime()
  const at = new Date(2026, 2, day, hour, minute).getTime()
  // Calendar days count, not hours: 09:05 is under ten hours away, yet 내일.
  expect([untilText(at, now), dateText(at, now)]).toEqual(texts)
})
