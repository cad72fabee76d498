/*
 * Tests the run history against real files: torn lines, long logs, repeated runs, malformed
 * records and links. `open` gives each test its own folder, and `ids` reads the history anew on
 * each call, so it can be compared before and after a write.
 */
import { appendFileSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { FlowRun } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { allRuns, appendRun, readRuns } from './run-history'

/**
 * `more` is spread last, so a test can override a field, even with a value that the type forbids.
 */
const runOf = (id: string, more: object = {}): FlowRun => ({
  ...{ id, graph: 'g', status: 'done', startedAt: 1, endedAt: 2, estimateUsd: 0, costUsd: 0, by: 'ai' },
  nodes: { n: { state: 'done', costUsd: 0, files: ['results/a.png'] } },
  ...more,
})

const open = () => {
  const cwd = tempFolder()
  const file = path.join(cwd, '.pelmoria', 'image', 'runs.jsonl')
  return { cwd, file, ids: () => readRuns(cwd).map(({ id }) => id) }
}

test('a line that was cut off takes no other run with it', () => {
  const { cwd, file, ids } = open()
  expect(ids()).toEqual([])
  appendRun(cwd, runOf('1'))
  // Leaves 50 characters without a line end. The next `appendRun` notices this and starts with a
  // line break, so only the torn record is lost.
  appendFileSync(file, JSON.stringify(runOf('torn')).slice(0, 50))
  appendRun(cwd, runOf('2'))
  appendRun(cwd, runOf('3'))
  expect(ids()).toEqual(['3', '2', '1'])
})

test('the newest 20 are read, however long the history is', () => {
  const { cwd, file, ids } = open()
  mkdirSync(path.dirname(file), { recursive: true })
  // Longer than the 1,048,576 bytes that `readRuns` takes from the end, so reading starts inside
  // this junk line, which must be skipped.
  writeFileSync(file, `${'x'.repeat(2_000_000)}\n`)
  for (let i = 1; i <= 25; i++) appendRun(cwd, runOf(String(i)))
  // Runs 25 down to 6.
  expect(ids()).toEqual(Array.from({ length: 20 }, (_, i) => String(25 - i)))
})

test('the last line of a run counts, at the place of its first', async () => {
  const { cwd, ids } = open()
  const runs = ['1', '2', '3'].map((id) => runOf(id, { endedAt: Number(id) }))
  const changed = { costUsd: 1, endedAt: 1 }
  for (const run of [...runs, runOf('1', changed)]) appendRun(cwd, run)
  // The changed run has the newest line, but its `endedAt` of 1 sorts it last.
  expect([ids(), readRuns(cwd)[2]]).toEqual([['3', '2', '1'], runOf('1', changed)])
  expect([...(await allRuns(cwd))]).toEqual([runOf('1', changed), runs[1], runs[2]])
})

test.each([
  { status: 'stopped' },
  { endedAt: undefined },
  { costUsd: null },
  { by: 'me' },
  { nodes: [] },
  { nodes: { n: { state: 'gone', costUsd: 0 } } },
  { nodes: { n: { state: 'done', costUsd: 0, files: [1] } } },
])('a record with %j is no run', (fault) => {
  const { cwd, ids } = open()
  // `appendRun` does not validate, so the faulty record does reach the disk and must be rejected
  // on reading.
  appendRun(cwd, runOf('1', fault))
  // A null `endedAt` is valid, and an unknown field does no harm.
  appendRun(cwd, runOf('2', { endedAt: null, later: 'field' }))
  expect(ids()).toEqual(['2'])
})

test('a link in place of the file is neither read nor written', () => {
  const { cwd, file, ids } = open()
  appendRun(cwd, runOf('1'))
  const elsewhere = path.join(tempFolder(), 'file')
  writeFileSync(elsewhere, readFileSync(file))
  rmSync(file)
  symlinkSync(elsewhere, file)
  appendRun(cwd, runOf('2'))
  // One run line and the empty text after its line break make 2, so nothing was added through the
  // link.
  expect([ids(), readFileSync(elsewhere, 'utf8').split('\n').length]).toEqual([[], 2])
})
