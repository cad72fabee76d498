import { expect, test } from 'vitest'
import { ago } from './ago'

test.each([
  [-3600, '방금'],
  [59, '방금'],
  [60, '1분 전'],
  [3599, '59분 전'],
  [3600, '1시간 전'],
  [86_399, '23시간 전'],
  [86_400, '1일 전'],
])('%i seconds ago reads %s', (seconds, text) => {
  expect(ago(0, seconds * 1000)).toBe(text)
})
