/*
 * Runs compare.mjs as its own process on a bench file written for the test, and checks its output
 * and exit code.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'

test('a measurement that hangs or fails is reported, and the others still run', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const bench = path.join(folder, 'bench.mjs')
  // The promise of `hangs` never settles, so its limit of 100 ms ends it, reported as 0.1 s.
  // `works` has nothing to compare with, so its 7 is printed as milliseconds.
  writeFileSync(
    bench,
    `export default {
      hangs: { aim: 1, limitMs: 100, run: () => new Promise(() => {}) },
      fails: { aim: 1, run: () => Promise.reject(new Error('no agent')) },
      works: { aim: 9, run: () => 7 },
    }
    export const close = () => console.log('closed')`,
  )
  const compare = fileURLToPath(new URL('compare.mjs', import.meta.url))
  const { status, stdout } = spawnSync(process.execPath, [compare, bench], { encoding: 'utf8' })
  expect(stdout.trim().split('\n')).toEqual([
    'hangs: failed (no result within 0.1 s)',
    'fails: failed (no agent)',
    'works: 7 ms (aim: under 9)',
    'closed',
  ])
  // The final process.exit() has no argument and so keeps the exit code that the failures set.
  expect(status).toBe(1)
})
