/*
 * Checks the limits on agents with worked numbers: how many sub-agents a machine allows, when
 * another child has no room, and how processor load and macOS memory are measured. A fake clock
 * drives the load samples.
 */
import type { CpuInfo } from 'node:os'
import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { agentCap, agentShare, noRoomForOneMore } from './capacity'
import { MachineLoad, parseVmStat } from './machine-load'

const GIB = 2 ** 30

test('the number of sub-agents follows memory and cores', () => {
  expect(agentCap(8 * GIB, 8)).toBe(2)
  // Memory allows 32 / 4 = 8 and the cores 12 / 2 = 6; the smaller wins. The next two lines meet
  // the upper bound 16 and the lower bound 2.
  expect(agentCap(32 * GIB, 12)).toBe(6)
  expect(agentCap(128 * GIB, 64)).toBe(16)
  expect(agentCap(4 * GIB, 2)).toBe(2)
  expect([0, 3, 10].map((children) => agentShare(children, 6))).toEqual([6, 2, 1])
})

// With 12 GiB free, 4 used plus 800 MiB stays below 80% of 16, so the processors decide. With 3
// free, 13 used is already above 12.8. A single live child skips these checks.
test.for([
  [1, 0, 1, null],
  [2, 3, 0, 'memory'],
  [24, 16, 0, 'memory'],
  [2, 12, 0.85, 'cpu'],
  [2, 12, null, null],
] as const)('%i children, %i of 16 GiB free, processors at %s: %s', ([live, free, cpu, reason]) => {
  expect(noRoomForOneMore(live, { total: 16 * GIB, available: free * GIB, cpu })).toBe(reason)
})

test('the processor share is the mean of the latest samples', async () => {
  const clock = new FakeClock()
  const times = { user: 0, nice: 0, sys: 0, idle: 0, irq: 0 }
  const load = new MachineLoad(clock, () => [{ model: '', speed: 0, times: { ...times } } satisfies CpuInfo])
  expect(load.readMemory().cpu).toBeNull()
  // The shares are 0, 0.2, 0.4 and 0.6. The expected 0.4 is the mean of the last three; all four
  // would give 0.3.
  for (const busy of [0, 20, 40, 60]) {
    times.user += busy
    times.idle += 100 - busy
    await clock.advance(5000)
  }
  expect(load.readMemory().cpu).toBeCloseTo(0.4)
  load.stop()
  expect(clock.waiting).toBe(0)
})

test('reads the reclaimable memory of macOS', () => {
  const pages =
    'Pages free: 10.\nPages active: 99.\nPages inactive: 5.\nPages speculative: 3.\nPages purgeable: 2.'
  // 10 + 5 + 3 + 2 = 20 pages; the 99 active ones do not count. Without the header line, a page is
  // taken as 4096 bytes.
  expect(parseVmStat(`Mach Virtual Memory Statistics: (page size of 16384 bytes)\n${pages}`)).toBe(20 * 16384)
  expect(parseVmStat(pages)).toBe(20 * 4096)
})
