/*
 * Checks the approval card's text: the count of Returns, visible control keys, and the note for
 * empty input.
 */
import { expect, test } from 'vitest'
import { terminalAsk } from './typed-keys'

// In the second case "\r\n" and "\r" each count as one Return, and `enter` adds the third.
test.each([
  [{ text: 'ls', enter: true }, '터미널에 입력하고 Enter 누르기\nls⏎'],
  [{ text: 'a\r\nb\r', enter: true }, '터미널에 입력하고 Enter 누르기 (3번)\na⏎\nb⏎\n⏎'],
  [{ text: '\x03\x7f' }, '터미널에 입력하기\n^C^?'],
  [{}, '터미널에 입력하기\n(빈 입력)'],
])('typing %o shows every key', (input, card) => {
  expect(terminalAsk(input)).toBe(card)
})
