/*
 * Each letter stands for one line, so the rows show how many equal lines `changedText` keeps
 * around a change: three on each side.
 */
import { expect, test } from 'vitest'
import { changedText } from './changed-text'

const lines = (letters: string) => [...letters].join('\n')

// For "aa" and "aaa" the comparison from the start uses up both shared lines, so none may be
// counted again from the end.
test.each([
  ['', 'ab', { content: lines('ab') }],
  ['abcdeXfghij', 'abcdeYZfghij', { old_string: lines('cdeXfgh'), new_string: lines('cdeYZfgh') }],
  ['aa', 'aaa', { old_string: lines('aa'), new_string: lines('aaa') }],
  ['ab', '', { old_string: lines('ab'), new_string: '' }],
])('the lines %j become %j', (before, after, shown) => {
  const diff = { type: 'diff', oldText: lines(before), newText: lines(after) }
  expect(changedText({ content: [diff] })).toEqual(shown)
})
