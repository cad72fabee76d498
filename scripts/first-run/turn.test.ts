/*
 * Checks the lock file with three competing calls in one process, which start while the file still
 * names a process that has ended.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { inTurn } from './turn.mjs'

const folder = mkdtempSync(path.join(tmpdir(), 'turn-'))
const turnFile = path.join(folder, 'new', 'turn')

afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('a turn left by an ended process is taken over, by one at a time, and given back after a failure', async () => {
  // Creates the folder 'new', which the next line needs, and leaves no lock behind.
  await inTurn(async () => undefined, turnFile)
  // `spawnSync` returns after the process has ended. The file is fresh, so its age cannot be what
  // frees the turn.
  writeFileSync(turnFile, String(spawnSync(process.execPath, ['--version']).pid))

  const log: string[] = []
  const work = (name: string) => async () => {
    log.push(`${name} begins`)
    await sleep(10)
    log.push(`${name} ends`)
    throw new Error(name)
  }
  const results = await Promise.allSettled(['a', 'b', 'c'].map((name) => inTurn(work(name), turnFile)))

  expect(results.map(({ status }) => status)).toEqual(['rejected', 'rejected', 'rejected'])
  expect(log).toHaveLength(6)
  // Any of the three may go first, but an overlap would put two beginnings side by side.
  for (let i = 0; i < 6; i += 2) expect(log[i + 1]).toBe(log[i]?.replace('begins', 'ends'))
  expect(existsSync(turnFile)).toBe(false)
})
