/*
 * Times tax plans and the industry search through the engine's `call`, in a data folder of its
 * own. The published table, where there is one, is added before the engine is created, and the
 * name of the search entry tells which table was searched. `timed` turns each task into a function
 * that returns its median time.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createEngine } from '../src/assembly/create-engine'
import { addPublishedTable, HAS_PUBLISHED_TABLE } from '../testing/industry-codes'

const dataDir = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(dataDir, { recursive: true, force: true }))
if (HAS_PUBLISHED_TABLE) addPublishedTable(dataDir)

const { call, stop } = createEngine({
  dataDir,
  pcId: 'pc',
  deps: { zunDir: path.join(dataDir, 'assistant') },
})
export const close = stop

const profile = {
  industry: '940926',
  monthlyContract: 5_000_000,
  annualSalary: 48_000_000,
  retireDate: '2026-06-30',
}

/** The median of nine runs. */
const timed = (task: () => Promise<unknown>) => async () => {
  const times: number[] = []
  for (let run = 0; run < 9; run++) {
    const begin = performance.now()
    await task()
    times.push(performance.now() - begin)
  }
  return times.sort((a, b) => a - b)[4] ?? Number.NaN
}

export default {
  'a tax plan of three years with its curve of 71 points': {
    aim: 20,
    run: timed(async () => {
      await call('tax.plan', { profile })
      // From 3,000,000 to 10,000,000 in steps of 100,000 there are 70 steps, and with both ends 71
      // points.
      await call('tax.curve', { profile, from: 3_000_000, to: 10_000_000, step: 100_000 })
    }),
  },
  [`a search of ${HAS_PUBLISHED_TABLE ? 'the whole industry table' : 'the built-in industries only'}`]: {
    aim: 5,
    run: timed(() => call('tax.industries', { query: '산업활동 업' })),
  },
}
