/*
 * Checks how `runShape` splits a command, and which reason it gives when the command cannot be
 * allowed permanently.
 */
import { expect, test } from 'vitest'
import { runShape } from './run-shape'
import { RUN_SHAPE_COPY as WHY } from './texts'

test('a script with plain arguments can be allowed for good', () => {
  expect(runShape(['/usr/bin/python3', 'a/b.py', '--dry-run', 'k=v'])).toEqual({
    interp: 'python3',
    script: 'a/b.py',
    args: ['--dry-run', 'k=v'],
  })
})

// Positions count the program as 1, so the first argument after the script is 3. `constructor`
// must not pass as an inherited property name.
test.each([
  [[], WHY.notInterpreter('')],
  [['bin/node', 'a.js'], WHY.notInterpreter('bin/node')],
  [['constructor', 'a.js'], WHY.notInterpreter('constructor')],
  [['node'], WHY.noScript],
  [['node', '-e', 'x'], WHY.option],
  [['node', 'a/../b.js'], WHY.arg(2)],
  [['node', '.js'], WHY.extension('node', ['.mjs', '.js', '.cjs'])],
  [['python3', 'a.py', '--to=x'], WHY.arg(3)],
  [['sh', 'a.sh', 'ok', 'a b'], WHY.arg(4)],
])('%j is asked each time', (argv, why) => {
  expect(runShape(argv)).toEqual({ why })
})
