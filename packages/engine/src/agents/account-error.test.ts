/*
 * Checks which login error accountError finds in an error code and a final text.
 */
import { expect, test } from 'vitest'
import { accountError } from './account-error'

const notice = "You've hit your weekly limit · resets 5:29am (UTC)"

// Padding to 300 characters reaches the limit, because the length is measured before trimming.
// "limits" fails at the word boundary.
test.for([
  ['authentication_failed', notice, 'authentication_failed'],
  [undefined, ` ${notice}\n`, 'rate_limit'],
  [undefined, "You've hit your 5-hour limit · resets 5:29am (UTC)", 'rate_limit'],
  ['overloaded', notice.padEnd(300), 'other'],
  [undefined, notice.padEnd(300), null],
  [undefined, "You've hit your usage limits", null],
  [undefined, 'All done.', null],
] as const)('error %s with the text "%s" means %s', ([code, text, meaning]) => {
  expect(accountError(code, text)).toBe(meaning)
})
