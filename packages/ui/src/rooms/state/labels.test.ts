import { expect, test } from 'vitest'
import { dayText, initialOf, timeText, whenText } from './labels'

const NOW = new Date('2026-03-10T00:30').getTime()

test.each([
  ['2026-03-10T00:05', '오늘', '오전 12:05', '오전 12:05'],
  ['2026-03-09T23:50', '어제', '오후 11:50', '3월 9일'],
  ['2026-03-08T12:00', '3월 8일 (일)', '오후 12:00', '3월 8일'],
  ['2025-03-10T15:07', '2025년 3월 10일 (월)', '오후 3:07', '3월 10일'],
])('%s', (time, ...texts) => {
  expect([dayText(time, NOW), timeText(time), whenText(time, NOW)]).toEqual(texts)
})

test.each([
  ['민수'.normalize('NFD'), '민'.normalize('NFD')],
  [' 👩‍💻 수아', '👩‍💻'],
  [' ', '?'],
])('the mark of %j is %s', (name, mark) => {
  expect(initialOf(name)).toBe(mark)
})
