/*
 * Tests hang detection from both sides. The main thread's part runs on a clock and a tick that the
 * tests move by hand, while the watchdog is a real thread that reads a prepared heartbeat and
 * writes to a temporary file.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, onTestFinished, test } from 'vitest'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import { appendCapped, HANG_LOG_MAX } from './hang-log'
import { BEAT, heartbeatClock, newHeartbeat, STATE, STATES } from './heartbeat'
import { watchHangs } from './watch-hangs'
import { startWatchdog } from './watchdog'

const start = () => {
  const app = new RecordingPlatform('')
  const world = { now: 0, active: true, tick: () => {} }
  const lines: string[] = []
  watchHangs({
    app,
    power: app.power,
    active: () => world.active,
    log: (line) => lines.push(line),
    now: () => world.now,
    // Keeps the tick instead of starting a timer. The watch has already ticked once at time 0, so
    // the first `tickAfter` measures from there.
    every: (tick) => {
      world.tick = tick
      return () => {}
    },
  })
  const tickAfter = (ms: number) => {
    world.now += ms
    world.tick()
  }
  return { app, world, lines, tickAfter }
}

test('a tick that is two seconds late is logged, unless the machine slept', () => {
  const { app, world, lines, tickAfter } = start()
  // 2999 ms less the interval of 1000 is 1999 ms late, just under the limit.
  tickAfter(2999)
  // A report uses the state of the tick before the gap. The next line, 2000 ms late, therefore has
  // no background note, and the one after it has.
  world.active = false
  tickAfter(3000)
  tickAfter(6000)
  // Sleeping and waking between two ticks excuses exactly one late tick.
  app.suspend()
  app.resume()
  tickAfter(3_600_000)
  // Here a tick falls within the sleep. The tick after waking is on time, and the one after that
  // is 3000 ms late and logged again.
  app.suspend()
  tickAfter(3_600_000)
  app.resume()
  tickAfter(1000)
  tickAfter(4000)
  expect(lines).toEqual([
    'main process held up 2000ms',
    'main process held up 5000ms (app in background)',
    'main process held up 3000ms (app in background)',
  ])
})

test('windows that stop answering and processes that end are logged', async () => {
  const { app, world, lines } = start()
  const window = await app.openWindow({ page: '', title: '문서', width: 1, height: 1, background: '' })
  window.happens('unresponsive')
  world.now += 1500.5
  window.happens('responsive')
  // A second answer without a new silence has no start time, hence the "?".
  window.happens('responsive')
  app.processGone({ name: 'page', reason: 'crashed', exitCode: 139 })
  expect(lines).toEqual([
    'window not answering: 문서',
    'window answering again after 1500.5ms: 문서',
    'window answering again after ?ms: 문서',
    'page process gone: crashed (139)',
  ])
})

test('the watchdog reports an old heartbeat, and again when it is thirty seconds older', async () => {
  const file = path.join(tempFolder(), 'hang.log')
  const beat = newHeartbeat()
  const setBeat = (age: number, state: bigint) => {
    Atomics.store(beat, STATE, state)
    Atomics.store(beat, BEAT, BigInt(Math.round(heartbeatClock() - age)))
  }
  const logged = expect.poll(() => readFileSync(file, 'utf8'), { timeout: 9000 })
  // Ten seconds is beyond the default silence of four, so the first look reports it. The pattern
  // leaves almost ten seconds for the thread to start.
  setBeat(10_000, STATES.active)
  const worker = startWatchdog(beat, file)
  onTestFinished(() => void worker?.terminate())
  await logged.toMatch(/^\d{4}-\S+Z main process not answering for 1\d{4}ms \(still stuck\)\n$/)
  // Even if the first report said 19999 ms, 50000 is more than 30 seconds above it, so a repeat is
  // due.
  setBeat(50_000, STATES.background)
  await logged.toMatch(/^.*\n.* 5\d{4}ms \(still stuck\) \(app in background\)\n$/)
})

test('the log ends with the line that takes it over its cap', () => {
  const file = path.join(tempFolder(), 'hang.log')
  // One byte below the cap still admits a whole line of 4 bytes, which gives the cap plus 3. The
  // next line is refused.
  writeFileSync(file, 'x'.repeat(HANG_LOG_MAX - 1))
  for (const line of ['one\n', 'two\n']) appendCapped(file, line)
  expect(statSync(file).size).toBe(HANG_LOG_MAX + 3)
})
