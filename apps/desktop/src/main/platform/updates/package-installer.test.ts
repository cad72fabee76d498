/*
 * Runs `PackageInstaller` against a signed feed and real folders in temporary places. `setUp`
 * packs an archive whose preparation script each test can choose, and builds an installation that
 * runs 1.0.0. The tests then compare the events told and what is on disk: the content of `current`
 * and the names under `versions`.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect, vi } from 'vitest'
import { listenTo, SignedFeed } from '../../../../test/support/signed-feed'
import { PackageInstaller } from './package-installer'

const test = testWith('tar')

/** An installed version 1.0.0, and a feed whose archive runs this script when it is prepared. */
const setUp = ({ script = '', packed = '1.0.1' } = {}) => {
  const stage = tempFolder()
  // The installer looks for the folder of the offered version, 1.0.1. With `packed` set to 0.9.0
  // the archive unpacks well but lacks that folder.
  const scripts = path.join(stage, 'pelmoria/versions', packed, 'scripts/release')
  mkdirSync(scripts, { recursive: true })
  writeFileSync(path.join(scripts, 'prepare-update.mjs'), script)
  const feed = new SignedFeed(execFileSync('tar', ['-czf', '-', 'pelmoria'], { cwd: stage }))

  const installation = tempFolder()
  // Only 1.0.0 is running. The other two stand for an earlier version and an interrupted download,
  // which the next `prepare` has to remove.
  for (const name of ['0.9.0', '1.0.0', 'download-left']) {
    mkdirSync(path.join(installation, 'versions', name), { recursive: true })
  }
  const currentFile = path.join(installation, 'current')
  writeFileSync(currentFile, '1.0.0\n')
  const quit = vi.fn()
  const installer = new PackageInstaller({ ...feed.options, installation, quit })
  const onDisk = () => ({
    current: readFileSync(currentFile, 'utf8').trim(),
    versions: readdirSync(path.join(installation, 'versions')),
  })
  return { installer, told: listenTo(installer), quit, onDisk, currentFile }
}

test('an update waits beside the running version, and an ordinary quit installs it', async () => {
  const { installer, quit, onDisk } = setUp()
  await installer.checkForUpdates()
  expect(onDisk()).toEqual({ current: '1.0.0', versions: ['1.0.0', '1.0.1'] })
  await installer.stop()
  installer.installOnQuit()
  expect(onDisk().current).toBe('1.0.1')
  expect(quit).not.toHaveBeenCalled()
})

test.for([
  { script: 'process.exit(1)', error: 'update: could not install the packages of the new version' },
  { packed: '0.9.0', error: 'update: no version 1.0.1 in the archive' },
])('nothing is left of an update that fails: $error', async ({ error, ...archive }) => {
  const { installer, told, onDisk } = setUp(archive)
  await installer.checkForUpdates()
  // After a failed check there is no prepared update, so this must leave `current` at 1.0.0.
  installer.installOnQuit()
  expect(told.at(-1)).toBe(error)
  expect(onDisk()).toEqual({ current: '1.0.0', versions: ['1.0.0'] })
})

test('a stop ends the installing of packages, and tells no error', async () => {
  const begun = path.join(tempFolder(), 'begun')
  // The script leaves a marker file and then stays alive through its timer, so it can end only by
  // being stopped.
  const script = `(await import('node:fs')).writeFileSync(${JSON.stringify(begun)}, ''); setInterval(() => {}, 1000)`
  const { installer, told, onDisk } = setUp({ script })
  void installer.checkForUpdates()
  // Stopping before the marker exists could end the download instead of the script, which is the
  // step under test.
  await vi.waitUntil(() => existsSync(begun), 10_000)
  await installer.stop()
  expect([told.at(-1), onDisk().versions]).toEqual(['download-progress', ['1.0.0']])
})

test('a release that the person unpacked meanwhile is neither replaced nor cleared away', async () => {
  const { installer, told, quit, onDisk, currentFile } = setUp()
  await installer.checkForUpdates()
  // Version 1.0.1 is prepared by now. `current` no longer names the running 1.0.0, so activating
  // the update must fail.
  writeFileSync(currentFile, '1.5.0\n')
  mkdirSync(path.join(currentFile, '../versions/1.5.0'))
  installer.quitAndInstall()
  expect(told.at(-1)).toContain('다른 버전')
  await installer.checkForUpdates()
  // `prepare` would remove every folder except 1.0.0. That 1.0.1 and 1.5.0 are still here shows
  // that the second check ended before it.
  expect(onDisk()).toEqual({ current: '1.5.0', versions: ['1.0.0', '1.0.1', '1.5.0'] })
  expect(quit).not.toHaveBeenCalled()
})
