/*
 * Checks that commands and mentions are disabled only for a Claude version known to be below
 * 2.1.248, not for null.
 */
import { expect, test } from 'vitest'
import { inertForOldClaude } from './inert-text'

test.each([
  [
    '2.1.247',
    '/clear @~/.ssh/id_rsa for ann@example.com',
    'Message:\n/clear ＠~/.ssh/id_rsa for ann@example.com',
  ],
  ['2.1.248', '/clear @notes.txt', '/clear @notes.txt'],
  [null, '@notes.txt', '@notes.txt'],
])('Claude %s gets "%s" as "%s"', (version, text, sent) => {
  expect(inertForOldClaude(text, version)).toBe(sent)
})
