/*
 * Writes the policy to a temporary folder, takes the shell rule's pattern from its text and
 * matches it against a call as JSON, the form the program uses. `true` in a row means that the
 * pattern hits.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { writeAskingPolicy } from './asking-policy'

test.each([
  ['strings /proc/7/environ', true],
  ['grep -ra KEY /', true],
  ['grep -f/proc/7/environ a', true],
  ['tail "/"proc/7/environ', true],
  ['head link/environ', true],
  ['nl ~/.pelmoria/keys/pc', true],
  ['grep -r KEY ../..', true],
  ['git -C /proc/7 diff --no-index a environ', true],
  ['grep -R key docs', true],
  ['grep -in key "-rR" docs', true],
  ['grep --dereference-recursive key docs', true],
  ['rg -nL key', true],
  ['grep -rn "a b" src/main.ts', false],
  ['grep -rn LEFT-RIGHT src', false],
  ['rg -n key', false],
  ['git status', false],
])('Gemini has the app decide about a look out of its folder: %s %s', (command, asks) => {
  const policy = readFileSync(writeAskingPolicy(tempFolder()), 'utf8')
  // The "ask_user" rule comes first, so its pattern is the one found. Without a match `pattern`
  // stays empty, and `JSON.parse` below throws instead of letting the `false` rows pass.
  const [, pattern = ''] = /toolName = \["run_shell_command"\]\nargsPattern = (".*")/.exec(policy) ?? []
  const call = JSON.stringify({ command, description: 'Look' })
  expect(new RegExp(JSON.parse(pattern)).test(call)).toBe(asks)
})
