/*
 * Runs the real `Shell` and `Updates` on a recording platform and a temporary installation folder.
 * The tests act through the window's channels, engine events, a second start and the shell's quit.
 * They read the outcome from the statuses, from spies on `PackageInstaller` and from the update
 * log.
 */
import type { EventEmitter } from 'node:events'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, onTestFinished, test, vi } from 'vitest'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import { PackageInstaller } from '../platform/updates/package-installer'
import { Shell } from '../shell'
import { Updates } from './updates'

const setUp = async ({ packaged = false } = {}) => {
  const installation = tempFolder()
  // One folder serves as the platform's folder and as the data folder, so the release files and
  // the logs lie side by side.
  const dataFolder = path.join(installation, 'versions/0.1.0/resources')
  mkdirSync(dataFolder, { recursive: true })
  writeFileSync(path.join(installation, 'current'), '0.1.0')
  writeFileSync(path.join(dataFolder, 'release.json'), '{"version": "0.1.0"}')
  writeFileSync(path.join(dataFolder, 'app-update.yml'), 'url: https://feed.test/update.json')
  const platform = Object.assign(new RecordingPlatform(dataFolder), { packaged })
  const shell = new Shell(platform, false)
  await shell.takeInstanceLock()
  const window = await platform.openWindow({ page: '', title: '', width: 1, height: 1, background: '' })
  await shell.openFirst(async () => window)
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // The quit comes before the mocks are restored, so whatever it sets off still meets the spies.
  onTestFinished(async () => {
    await shell.quit()
    vi.restoreAllMocks()
  })
  const updates = new Updates({ shell, dataFolder, env: {} })
  return { installation, dataFolder, platform, shell, window, updates }
}

test('a development run says that updates are off, to its own windows only', async () => {
  const { platform, window, updates } = await setUp()
  await updates.start(() => false)
  const off = { version: '0.1.0', state: 'off', why: 'dev' }
  // With updates off, a check answers with the same status as a plain question and does not fail.
  expect([await window.ask('updates:status'), await window.ask('updates:check')]).toEqual([off, off])
  await expect(platform.strangerAsks('updates:check')).rejects.toThrow('unauthorized')
})

test('an update that was required during the start marks every status and begins one check', async () => {
  const { window, updates } = await setUp({ packaged: true })
  const check = vi.spyOn(PackageInstaller.prototype, 'checkForUpdates').mockResolvedValue()
  // Nothing is running yet, so this call only sets the flag. `start` finds it set, pushes the
  // status and begins the check. The second call returns early because the flag is already set,
  // which keeps the count at one.
  updates.updateRequired()
  await updates.start(() => false)
  updates.updateRequired()
  const status = { version: '0.1.0', state: 'idle', required: true }
  expect([window.pushes.at(-1)?.args[0], await window.ask('updates:status')]).toEqual([status, status])
  expect(check).toHaveBeenCalledOnce()
})

test('an update waits for the end of a slide show and of uploads, and until the person has left the window', async () => {
  const { window, updates } = await setUp({ packaged: true })
  // This must be a `function`, not an arrow, because it emits the event on the installer it was
  // called on.
  vi.spyOn(PackageInstaller.prototype, 'checkForUpdates').mockImplementation(async function (this: object) {
    ;(this as EventEmitter).emit('update-downloaded', { version: '0.2.0' })
  })
  const install = vi.spyOn(PackageInstaller.prototype, 'quitAndInstall').mockReturnValue()
  await updates.start(() => false)
  // A slide show counts as busy, so the downloaded update stops at "ready".
  updates.presenting = true
  expect(await window.ask('updates:check')).toMatchObject({ state: 'ready' })
  expect(install).not.toHaveBeenCalled()

  updates.presenting = false
  // Only `Date` is faked. Real timers keep running, so the wait at the end of the test still
  // works.
  vi.useFakeTimers({ now: Date.now(), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // Minute 0: the upload report blocks an install for ten minutes, so the turn that ends now
  // changes nothing.
  window.tell('updates:sending')
  const endTurn = () => updates.onEvent({ type: 'turn.ended', sessionKey: 'project:1', status: 'done' })
  endTurn()
  vi.advanceTimersByTime(5 * 60_000)
  // Minute 5: the window is used. At minute 14 the upload no longer counts, but the window was
  // used 9 minutes ago, which is still under the limit of 10.
  window.usedAt = Date.now()
  vi.advanceTimersByTime(9 * 60_000)
  endTurn()
  expect(install).not.toHaveBeenCalled()

  // Minute 15: the last use is exactly 10 minutes old. The limit is exclusive, so the window no
  // longer counts as used and the install may go ahead.
  vi.advanceTimersByTime(60_000)
  endTurn()
  await vi.waitFor(() => expect(install).toHaveBeenCalled())
})

test.for([true, false])(
  'a quit installs the prepared update, unless it is a hand-over: %s',
  async (handOver) => {
    const { installation, dataFolder, platform, shell, updates } = await setUp({ packaged: true })
    // The spy has no replacement, so the real method runs and is only counted.
    const installOnQuit = vi.spyOn(PackageInstaller.prototype, 'installOnQuit')
    await updates.start(() => false)
    // A newer second start makes the shell hand over during the quit, and the quit handler then
    // skips the install.
    if (handOver) platform.secondStart({ version: '0.2.0', exe: '/newer' })
    await shell.quit()
    expect(installOnQuit).toHaveBeenCalledTimes(handOver ? 0 : 1)
    expect(platform.successor?.exe).toBe(handOver ? '/newer' : undefined)
    if (!handOver) return
    expect(readFileSync(path.join(dataFolder, 'logs/update.log'), 'utf8')).toContain(
      `Z handing over 0.1.0 (${path.join(installation, 'pelmoria.mjs')}) → 0.2.0 (/newer)\n`,
    )
  },
)
