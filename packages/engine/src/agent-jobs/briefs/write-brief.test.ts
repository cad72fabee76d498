/*
 * Checks how a brief is read out of loose text: braces that are not JSON are passed over, values
 * of a wrong type become empty, and a cut line loses its trailing space.
 */
import { expect, test } from 'vitest'
import { parseBriefAnswer } from './write-brief'

test.each([
  ['Here: {"done": "a \\u0007\\n b", "next": 3} bye', { ok: true, done: 'a b', next: '', needsMe: false }],
  ['{ no } {"next": "{}", "needs_me": true}', { ok: true, done: '', next: '{}', needsMe: true }],
  [`{"done": "${'x'.repeat(139)} y"}`, { ok: true, done: 'x'.repeat(139), next: '', needsMe: false }],
  ['{"done": "", "next": "  "}', { ok: false, error: 'empty' }],
  ['I would rather not {', { ok: false, error: 'no json' }],
])('reads the note out of %s', (answer, read) => {
  expect(parseBriefAnswer(answer)).toEqual(read)
})
