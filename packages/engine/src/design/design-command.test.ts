/*
 * Fixes which messages count as a design request, and what the prompt ends with when the request
 * is blank.
 */
import { expect, test } from 'vitest'
import { designBrief, designPrompt } from './design-command'

// Null marks an ordinary message, while an empty string is a request without words.
test.each([
  ['/design', ''],
  [' /design \n ', ''],
  ['/design\n 가입 화면\n두 개 ', '가입 화면\n두 개'],
  ['/designer', null],
  ['/design-system', null],
  ['try /design', null],
])('the brief of %j is %j', (text, brief) => {
  expect(designBrief(text)).toBe(brief)
})

test('without a request the agent is told to ask', () => {
  expect(designPrompt('', '/work').split('\n').at(-1)).toMatch(/^The person typed \/design without a request/)
})
