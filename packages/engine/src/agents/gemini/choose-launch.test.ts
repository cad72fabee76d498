/*
 * Each row names the session to resume, whether the turn is unasked, the two launches and the
 * expected choice.
 */
import { expect, test } from 'vitest'
import type { GeminiLaunch } from '../providers/gemini-launch'
import { chooseGeminiLaunch } from './choose-launch'

const agy: GeminiLaunch = { command: 'agy', args: [], kind: 'agy' }
const gemini: GeminiLaunch = { command: 'gemini', args: [], kind: 'gemini' }

// With a session its prefix decides and the second column has no effect. "agy-gated" needs a new
// session and exactly "not-installed"; "no-node" is passed through, even though `agy` is there.
test.each([
  ['agy:s1', false, agy, gemini, agy],
  ['agy:s1', false, undefined, gemini, gemini],
  ['s1', true, agy, gemini, gemini],
  ['s1', true, agy, 'not-installed', 'not-installed'],
  [undefined, true, agy, gemini, agy],
  [undefined, false, agy, gemini, gemini],
  [undefined, false, agy, 'not-installed', 'agy-gated'],
  [undefined, false, agy, 'no-node', 'no-node'],
  [undefined, true, undefined, 'not-installed', 'not-installed'],
] as const)('session %j, nothing asked: %s', (resume, unasked, withAgy, withGemini, chosen) => {
  expect(chooseGeminiLaunch(resume, unasked, withAgy, () => withGemini)).toBe(chosen)
})
