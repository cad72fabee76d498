/*
 * Pins down what safeName makes of path separators, leading dots, blank, reserved and overlong
 * names; long ASCII names end at 120 characters.
 */
import { expect, test } from 'vitest'
import { safeName } from './downloads'

test.each([
  ['../a/b:c\n.txt', '__a_b_c_.txt'],
  [' ..', '_'],
  [' ', 'file'],
  ['CON.txt', '_CON.txt'],
  [`${'a'.repeat(200)}.pdf`, `${'a'.repeat(116)}.pdf`],
  [`${'한'.repeat(120)}.hwp`, `${'한'.repeat(81)}.hwp`],
  [`a.${'b'.repeat(200)}`, `a.${'b'.repeat(118)}`],
])('name %#', (given, safe) => expect(safeName(given)).toBe(safe))
