/*
 * Runs the copilot's tool gate against a real temporary folder and compares its decision for a
 * table of calls. The table covers paths, search patterns, secret names, unknown arguments and
 * unknown tools.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { PcPaths, SecretPaths } from '../../approvals'
import { COPILOT_SECRET_DENY, copilotToolGate } from './copilot-gate'

test('the copilot looks around in its folder and nowhere else', () => {
  const home = tempFolder()
  const folder = join(home, 'project')
  mkdirSync(folder)
  writeFileSync(join(home, 'diary.txt'), '')
  // The link lies in the folder but its target does not, so reading `link.txt` must be refused
  // although its path looks harmless.
  symlinkSync(join(home, 'diary.txt'), join(folder, 'link.txt'))
  const decide = copilotToolGate(folder, new SecretPaths(new PcPaths(home), {}))
  // Gives the message of a refusal, or null when the call is allowed.
  const refusal = (tool: string, input: unknown) => {
    const decision = decide(tool, input)
    return decision.behavior === 'deny' ? decision.message : null
  }
  const OUTSIDE_FILE = 'Only files inside the project folder can be read'
  const OUTSIDE_SEARCH = 'Only the project folder can be searched'
  const SECRET = 'Secret files are not read for the meeting copilot'
  // The last item of each row is the expected refusal, null for an allowed call. `a/../b.txt`
  // passes because it resolves to a file in the folder, while `../diary.txt` leaves it. The tool
  // name `constructor` would be found on the prototype of a plain object, so it shows that the
  // lookup knows listed tools only.
  const calls: [tool: string, input: unknown, refusal: string | null][] = [
    ['Read', { file_path: join(folder, 'a.txt'), limit: 5 }, null],
    ['Read', { file_path: 'a/../b.txt' }, null],
    ['Read', { file_path: '../diary.txt' }, OUTSIDE_FILE],
    ['Read', { file_path: '/etc/passwd' }, OUTSIDE_FILE],
    ['Read', { file_path: '~/diary.txt' }, OUTSIDE_FILE],
    ['Read', { file_path: 'link.txt' }, OUTSIDE_FILE],
    ['Read', { file_path: 'a\0b' }, OUTSIDE_FILE],
    ['Read', {}, OUTSIDE_FILE],
    ['Read', { file_path: '.env.local' }, SECRET],
    ['Grep', { pattern: 'x' }, null],
    ['Grep', { pattern: 'x', path: '.', glob: '*.ts' }, null],
    ['Grep', { pattern: 'x', path: '..' }, OUTSIDE_SEARCH],
    ['Grep', { pattern: 'x', glob: '../*' }, OUTSIDE_SEARCH],
    ['Grep', { pattern: 'x', path: '.env' }, SECRET],
    ['Grep', { pattern: 'x', glob: '*.{ts,pem}' }, SECRET],
    ['Grep', {}, OUTSIDE_SEARCH],
    ['Glob', { pattern: '**/*.md' }, null],
    ['Glob', { pattern: 'src/../../*' }, OUTSIDE_SEARCH],
    ['Glob', { pattern: '~/*' }, OUTSIDE_SEARCH],
    ['Glob', { pattern: 'C:\\*' }, OUTSIDE_SEARCH],
    ['Glob', { pattern: '*', file_path: 'a.txt' }, 'Unexpected arguments'],
    ['Read', 'a.txt', 'Unexpected arguments'],
    ['Bash', { command: 'ls' }, 'The meeting copilot can only read the project folder'],
    ['constructor', {}, 'The meeting copilot can only read the project folder'],
  ]
  // Tool and input are repeated in the result, so that a failing row shows which call it belongs
  // to.
  expect(calls.map(([tool, input]) => [tool, input, refusal(tool, input)])).toEqual(calls)
  // 7 names, 8 endings and 6 words make 21 rules.
  expect(COPILOT_SECRET_DENY).toHaveLength(21)
})
