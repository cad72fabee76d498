/*
 * Checks the wording of relativeTime on both sides of each boundary against a fixed clock, plus a
 * time in the future and none.
 */
import { expect, test } from 'vitest'
import { relativeTime } from './status'

const NOW = Date.parse('2026-03-10T12:00:00Z')

test.each([
  [-5, '방금'],
  [59, '방금'],
  [60, '1분 전'],
  [86_399, '23시간 전'],
  [86_400, '어제'],
  [172_799, '어제'],
  [172_800, '2일 전'],
  [null, '기록 없음'],
])('seen %s seconds ago reads %s', (seconds, text) => {
  const seen = seconds === null ? null : new Date(NOW - seconds * 1000).toISOString()
  expect(relativeTime(seen, NOW)).toBe(text)
})
