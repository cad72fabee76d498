import { execFileSync } from 'node:child_process'
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { settled, setUp } from '../../../testing/check-fixture'
import { tempFolder } from '../../../testing/temp-db'
import { trackedLinks } from '../../checks/hygiene/tracked-links'
import { PcPaths } from './pc-paths'
import { SecretPaths } from './secret-paths'

/** A home folder with a key, and two projects: one has links of every usual kind, the other has only the given one. */
const projects = (target: string) => {
  const home = tempFolder()
  const write = (file: string) => {
    mkdirSync(path.dirname(path.join(home, file)), { recursive: true })
    writeFileSync(path.join(home, file), '')
  }
  for (const file of ['.pelmoria/keys/pc', 'lib/a.ts', 'plain/.env', 'plain/node_modules/.pnpm/a/a.js']) {
    write(file)
  }
  write('cloned/docs/sub/a.txt')
  const plain = path.join(home, 'plain')
  symlinkSync('.pnpm/a', path.join(plain, 'node_modules/a'))
  symlinkSync('..', path.join(plain, 'node_modules/self'))
  symlinkSync('../../lib', path.join(plain, 'node_modules/lib'))
  symlinkSync('missing', path.join(plain, 'broken'))
  symlinkSync('../.env', path.join(plain, 'node_modules/env'))
  symlinkSync(target, path.join(home, 'cloned/docs/sub/link'))
  const cloned = path.join(home, 'cloned')
  for (const cwd of [plain, cloned]) {
    execFileSync('git', ['init', '-q'], { cwd })
    execFileSync('git', ['add', '.'], { cwd })
  }
  return { home, plain, cloned }
}

/** Whether a call asks, in the mode that asks least. */
const asks = async (home: string, cwd: string, command: string) => {
  const secrets = new SecretPaths(new PcPaths(home, 'linux'), {})
  const { check, approvals } = setUp({ mode: 'all', secrets, trackedLinks, conversation: { cwd } })
  if (!check.askTool('Bash', { command })) return false
  let done = false
  void check.canUseTool('Bash', { command }).then(() => {
    done = true
  })
  while (!done && approvals.pending().length === 0) await settled()
  return !done
}

test.each([
  'grep -Rn KEY .',
  'cd docs && grep -rR KEY',
  'grep --dereference-recursive KEY docs',
  'rg -uuuL KEY',
  'rg --follow KEY docs',
  'find -L . -name environ -exec cat {} +',
  'find . -follow -name environ | xargs cat',
  'diff -r docs other',
  'cp -rL docs copy',
  'tar chf - docs',
  'zip -r a.zip docs',
  'find docs | xargs cat',
  "find . -name 'li*' -exec cat {} +",
  'cat $(find . -type f -o -name link)',
  'git ls-files | xargs cat',
  'git diff --name-only main | xargs cat',
  'cd docs && git ls-files | while read f; do cat "$f"; done',
])('a search that follows links asks where one leads to what holds secrets: %s', async (command) => {
  const { home, plain, cloned } = projects('../../../.pelmoria')
  expect(await asks(home, cloned, command)).toBe(true)
  expect(await asks(home, plain, command)).toBe(false)
})

test.each([
  [true, '/proc/99999999/root'],
  [true, '/proc/self'],
  [true, '/'],
  [true, '../../../plain/node_modules/../..'],
  [false, '../../../plain'],
  [false, '/usr/lib/missing'],
])('%s for a link to %s', async (expected, target) => {
  const { home, cloned } = projects(target)
  expect(await asks(home, cloned, 'grep -R KEY .')).toBe(expected)
})

test.each([
  'grep -r KEY .',
  'rg -l KEY',
  'find -L . -name a.txt',
  'ls -lR',
  'cp -r docs copy',
  'find . -name a.txt | sort',
  "find . -type f \\( -name '*.ts' -o -name link \\) | xargs cat",
  'find . -exec ls -l {} +',
  'git ls-files | grep link',
  'git ls-files | xargs ls',
])('the full check is not needed for %s', async (command) => {
  const { home, cloned } = projects('/proc/self')
  expect(await asks(home, cloned, command)).toBe(false)
})
