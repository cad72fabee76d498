/*
 * Checks the cleaning of thread titles and the limits on a task's text, at and just past the
 * bounds.
 */
import { expect, test } from 'vitest'
import { checkText, cleanTitle } from './task-text'
import { COORDINATOR_COPY } from './texts'

// In the last row the emoji takes two UTF-16 units, 79 + 2 = 81, so it is dropped whole instead of
// being split at 80.
test.each([
  [7, ''],
  ['"[(`“’)]', ''],
  [' 로그인\n[고치기]\u0007(급함) ', '로그인 고치기 급함'],
  ['가'.repeat(81), '가'.repeat(80)],
  [`${'a'.repeat(79)}😀`, 'a'.repeat(79)],
])('the title %j is cleaned', (title, cleaned) => {
  expect(cleanTitle(title)).toBe(cleaned)
})

test('a task is text of at most 20000 bytes', () => {
  const { noText, tooLong } = COORDINATOR_COPY
  // A Hangul syllable is 3 bytes in UTF-8, so 7000 of them make 21,000 bytes and are too long,
  // though far fewer than 20,000 characters.
  const tasks = [undefined, ' \n', 'a'.repeat(20_000), '가'.repeat(7000)]
  expect(tasks.map(checkText)).toEqual([noText, noText, null, tooLong])
})
