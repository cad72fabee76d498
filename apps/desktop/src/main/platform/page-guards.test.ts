/*
 * Checks the two page guards as plain functions, without a browser. The addresses cover letter
 * case and misplaced slashes or backslashes after the scheme, which must not pass.
 */
import { expect, test } from 'vitest'
import { isBrowserKey, isWebAddress } from './page-guards'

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

test('the browser’s own window keys are taken from it, and the editing keys are not', () => {
  // `held` comes last in the spread, so it overrides the unpressed modifiers. 'N' becomes key code
  // 78.
  const press = (letter: string, held: object) =>
    isBrowserKey({ keyCode: letter.charCodeAt(0), ctrlKey: false, metaKey: false, altKey: false, ...held })
  expect(['N', 'T', 'W', 'P'].map((letter) => press(letter, { ctrlKey: true }))).toEqual([
    true,
    true,
    true,
    true,
  ])
  expect(press('N', { metaKey: true })).toBe(true)
  expect(['C', 'V', 'Z', 'A'].some((letter) => press(letter, { ctrlKey: true }))).toBe(false)
  // A bare letter is ordinary typing, and Alt together with Ctrl makes a different shortcut.
  expect(press('N', {}) || press('N', { ctrlKey: true, altKey: true })).toBe(false)
})
