/*
 * Builds a harness on a temporary database and records its log entries and change reports for
 * assertions. `deps` is spread last and can replace each default, but the returned `settings`,
 * `clock` and `programs` stay the ones made here.
 */
import { onTestFinished } from 'vitest'
import { Settings } from '../src/core'
import { Harness, type HarnessDeps } from '../src/harness/harness'
import { Programs } from '../src/harness/programs'
import { sitesFrom } from '../src/harness/sites'
import { FakeClock } from './fake-clock'
import { tempDb, tempFolder } from './temp-db'

/** A harness in which only the outside tools are replaced, and everything that it reported. */
export const testHarness = (deps: Partial<HarnessDeps> = {}) => {
  const logged: object[] = []
  let changes = 0
  const clock = new FakeClock()
  const settings = new Settings(tempDb())
  const programs = new Programs()
  onTestFinished(() => programs.stop())
  const harness = new Harness({
    settings,
    clock,
    programs,
    log: (kind, detail) => logged.push({ kind, ...detail }),
    changed: () => {
      changes++
    },
    sites: sitesFrom({}),
    checksDir: tempFolder(),
    platform: 'linux',
    ...deps,
  })
  // `changes` is a function because a plain number would stay at its value on return, 0.
  return { harness, programs, settings, clock, logged, changes: () => changes }
}
