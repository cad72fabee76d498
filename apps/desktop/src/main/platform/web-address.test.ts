/*
 * Fixes what `isWebAddress` accepts: http or https in any letter case, at the very start, then two
 * slashes and no further slash or backslash.
 */
import { expect, test } from 'vitest'
import { isWebAddress } from './web-address'

test.each([
  ['https://example.com/a', true],
  ['HTTP://example.com', true],
  ['https:///example.com', false],
  ['https:\\\\example.com', false],
  ['https://\\example.com', false],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)//https://x', false],
  ['mailto:a@example.com', false],
])('%s opens in the person’s browser: %s', (url, opens) => {
  expect(isWebAddress(url)).toBe(opens)
})
