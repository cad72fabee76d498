/*
 * JavaScript's \w covers only ASCII, so mentionsAi accepts a mention directly after a Hangul
 * letter.
 */
import { expect, test } from 'vitest'
import { mentionsAi } from './room-message'

test.each([
  ['@AI', true],
  ['이것 좀 ＠Ai에게 물어봐', true],
  ['안녕@ai, 요약해 줘', true],
  ['me@ai.example', false],
  ['@aid', false],
  ['@ai_bot', false],
  ['@ai2', false],
])('"%s" calls the AI: %s', (text, calls) => {
  expect(mentionsAi(text)).toBe(calls)
})
