import { EventEmitter } from 'node:events'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { MeetingView, UpdateStatus } from '@pelmoria/contract'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBusyTracker } from './busy-tracker'
import { startUpdater, type UpdaterOptions } from './updater'

beforeEach(() => void vi.useFakeTimers({ now: 1000 }))
afterEach(() => void vi.useRealTimers())

const HOUR = 3600_000

const start = ({ attempt, ...options }: Partial<UpdaterOptions> & { attempt?: string } = {}) => {
  const attemptFile = path.join(tempFolder(), 'update-attempt.json')
  if (attempt) writeFileSync(attemptFile, JSON.stringify({ version: attempt }))
  const updater = Object.assign(new EventEmitter(), {
    autoDownload: true,
    autoInstallOnAppQuit: true,
    checkForUpdates: vi.fn(async () => {}),
    quitAndInstall: vi.fn(),
  })
  const statuses: UpdateStatus[] = []
  const logged: string[] = []
  const restart = vi.fn()
  const busy = createBusyTracker(() => running.poke())
  const running = startUpdater({
    updater,
    version: '1.3.9',
    isBusy: busy.isBusy,
    workingAlone: () => false,
    inUse: () => false,
    quitting: () => false,
    onStatus: (status) => statuses.push(status),
    log: (line) => logged.push(line),
    attemptFile,
    beforeInstall: async () => {},
    restart,
    ...options,
  })
  const download = () => updater.emit('update-downloaded', { version: '1.4.0' })
  const savedAttempt = () => existsSync(attemptFile) && JSON.parse(readFileSync(attemptFile, 'utf8')).version
  const countInstalls = async (after = 0) => {
    await vi.advanceTimersByTimeAsync(after)
    return updater.quitAndInstall.mock.calls.length
  }
  return { running, updater, busy, statuses, logged, restart, download, savedAttempt, countInstalls }
}

test('it checks after 30 s and every 4 hours, until it is stopped', async () => {
  const { running, updater } = start()
  const checksAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return updater.checkForUpdates.mock.calls.length
  }
  expect([await checksAfter(29_999), await checksAfter(1), await checksAfter(8 * HOUR)]).toEqual([0, 1, 3])
  running.stop()
  expect(vi.getTimerCount()).toBe(0)
})

test('the status follows the events, and nothing but a download replaces "ready"', async () => {
  const { running, updater, statuses, download, countInstalls } = start({ workingAlone: () => true })
  updater.checkForUpdates.mockRejectedValue(new Error('thrown'))
  updater.emit('checking-for-update')
  updater.emit('update-available', { version: '1.4.0' })
  updater.emit('download-progress', { percent: 41.6 })
  updater.emit('checking-for-update')
  running.install()
  updater.emit('error', new Error('cut off'))
  updater.emit('update-not-available')
  await running.check()
  download()
  for (const event of ['checking-for-update', 'update-not-available', 'error'])
    updater.emit(event, new Error())
  await running.check()

  const [next, checkedAt] = ['1.4.0', 1000]
  expect(statuses.map(({ version: _, ...rest }) => rest)).toEqual([
    { state: 'idle' },
    { state: 'checking' },
    { state: 'downloading', next, checkedAt, percent: 0 },
    { state: 'downloading', next, checkedAt, percent: 42 },
    { state: 'error', next, checkedAt, message: 'cut off' },
    { state: 'latest', checkedAt },
    { state: 'error', checkedAt, message: 'thrown' },
    { state: 'ready', next, checkedAt },
  ])
  expect(await countInstalls()).toBe(0)
})

test('an update waits for the last running turn', async () => {
  const { busy, download, countInstalls, logged, savedAttempt } = start()
  for (const sessionKey of ['a', 'b']) busy.handle({ type: 'turn.started', sessionKey })
  download()
  busy.handle({ type: 'turn.ended', sessionKey: 'a', status: 'done' })
  expect(await countInstalls(HOUR)).toBe(0)
  busy.handle({ type: 'session.removed', key: 'b' })
  expect([await countInstalls(), logged.at(-1), savedAttempt()]).toEqual([1, 'installing (idle)', '1.4.0'])
})

test('a meeting holds an update back until its minutes are made', async () => {
  const { busy, download, countInstalls } = start()
  const change = (id: string, status: string) =>
    busy.handle({ type: 'meeting.changed', meeting: { id, status } as MeetingView })
  for (const id of ['a', 'b']) change(id, 'recording')
  download()
  busy.handle({ type: 'meeting.removed', id: 'b' })
  change('a', 'recorded')
  expect(await countInstalls()).toBe(0)
  change('a', 'processing')
  expect(await countInstalls(HOUR)).toBe(0)
  change('a', 'done')
  expect(await countInstalls()).toBe(1)
})

test('work in the background holds an update back for a day from its first download', async () => {
  const { download, countInstalls, logged } = start({ workingAlone: () => true })
  download()
  expect(await countInstalls(24 * HOUR - 1)).toBe(0)
  download()
  expect(await countInstalls(1)).toBe(1)
  expect(logged.at(-1)).toContain('interrupting the running turn')
})

test('an update never interrupts the person, also when it has waited for a day', async () => {
  const inUse = vi.fn(() => true)
  const { download, countInstalls } = start({ inUse })
  download()
  expect(await countInstalls(25 * HOUR)).toBe(0)
  inUse.mockReturnValue(false)
  expect(await countInstalls(60_000)).toBe(1)
})

test('the person need not wait; it installs once, also when the engine cannot be stopped', async () => {
  const { running, download, countInstalls, logged } = start({
    workingAlone: () => true,
    beforeInstall: () => Promise.reject(new Error('stuck')),
  })
  download()
  running.install()
  running.install()
  expect(await countInstalls()).toBe(1)
  expect(logged.slice(1)).toEqual(['installing (asked)', 'stop before install failed: Error: stuck'])
})

test('the turns that a quit ends do not turn it into a restart', async () => {
  const { busy, download, countInstalls } = start({ quitting: () => true })
  busy.handle({ type: 'turn.started', sessionKey: 'a' })
  download()
  busy.handle({ type: 'turn.ended', sessionKey: 'a', status: 'done' })
  expect(await countInstalls()).toBe(0)
})

test.for(['tells an error', 'throws', 'does nothing'])(
  'the application starts again, and will not try again, when the installer %s',
  async (failure) => {
    const { updater, download, countInstalls, restart, savedAttempt } = start({ quitForUpdate: () => {} })
    updater.quitAndInstall.mockImplementation(() => {
      if (failure === 'throws') throw new Error('failed')
      if (failure === 'tells an error') updater.emit('error', new Error('failed'))
    })
    download()
    await countInstalls(failure === 'does nothing' ? 60_000 : 0)
    expect([restart.mock.calls.length, savedAttempt()]).toEqual([1, '1.4.0'])
  },
)

test('after an install that did not land, updates are off until that version runs', async () => {
  const { running, updater, statuses, savedAttempt } = start({ attempt: '1.4.0' })
  const off = { version: '1.3.9', state: 'off', why: 'install-failed', next: '1.4.0' }
  expect([statuses, await running.check(), savedAttempt(), vi.getTimerCount()]).toEqual([
    [off],
    off,
    '1.4.0',
    0,
  ])
  expect(updater).toMatchObject({ autoDownload: false, autoInstallOnAppQuit: false })

  for (const version of ['1.4.0', '1.4.1']) {
    const later = start({ attempt: '1.4.0', version })
    expect([later.running.status().state, later.savedAttempt()]).toEqual(['idle', false])
  }
})
