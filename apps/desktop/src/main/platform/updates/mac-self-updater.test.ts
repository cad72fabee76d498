// Runs the real swap script. Programs that exist only on macOS are replaced by stand-ins.
import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect, onTestFinished, vi } from 'vitest'
import { listenTo, SignedFeed } from '../../../../test/support/signed-feed'
import { MacSelfUpdater } from './mac-self-updater'
import { SWAP_SCRIPT } from './swap-script'

const test = testWith('/bin/sh', 'tar')

const setUp = () => {
  const folder = tempFolder()
  const at = (...names: string[]) => path.join(folder, ...names)
  const writeScript = (file: string, text: string) => {
    mkdirSync(path.dirname(file), { recursive: true })
    writeFileSync(file, `#!/bin/sh\n${text}\n`, { mode: 0o755 })
  }
  const makeBundle = (bundle: string, version: string) => {
    // Starting a bundle writes its version to `started`, which is how the tests see what was
    // launched.
    writeScript(path.join(bundle, 'Contents/MacOS/pelmoria'), `echo ${version} > '${at('started')}'`)
    const plist = `<key>CFBundleShortVersionString</key>\n<string>${version}</string>`
    writeFileSync(path.join(bundle, 'Contents/Info.plist'), plist)
    return bundle
  }
  const program = (name: string, text: string) => writeScript(at('bin', name), text)
  // With `-x` the third argument is the archive and the fourth the target folder. Otherwise it
  // copies the first to the second. The feed's file is really a tar archive, so `tar` can unpack
  // it here.
  program('ditto', 'if [ "$1" = -x ]; then mkdir "$4" && tar -xf "$3" -C "$4"; else cp -R "$1" "$2"; fi')
  program('codesign', 'exit 0')
  const env = { PATH: `${at('bin')}:${process.env.PATH}` }

  // The folder name has spaces and Korean letters, so a path without quotes in the script would
  // make the tests fail.
  const bundle = makeBundle(at('내 응용 프로그램', 'pelmoria.app'), '1.0.0')
  const next = makeBundle(at('next', 'pelmoria.app'), '1.0.1')
  const feed = new SignedFeed(execFileSync('tar', ['-cf', '-', 'pelmoria.app'], { cwd: at('next') }))
  // The swap has to wait for this process to end, so a test decides when the application exits by
  // killing it.
  const application = spawn('sleep', ['60'])
  onTestFinished(() => void application.kill())
  const quit = vi.fn()
  const pid = Number(application.pid)
  const updater = new MacSelfUpdater({ ...feed.options, env, bundle, workDir: at('work'), pid, quit })

  // Reads the version from the bundle that is in place now, whether or not it was started.
  const installed = () =>
    /\d\.\d\.\d/.exec(readFileSync(path.join(bundle, 'Contents/Info.plist'), 'utf8'))?.[0]
  // The launch happens in another process, so this polls for up to ten seconds. `echo` adds the
  // line break.
  const starts = (version: string) =>
    vi.waitFor(() => expect(readFileSync(at('started'), 'utf8')).toBe(`${version}\n`), 10_000)
  // Runs the script directly, without the updater, and returns its exit code. Flag '1' asks for a
  // start after the swap, '0' for none.
  const swap = (flag: string) => {
    // `sleep` as a shell function, since starting even the smallest program 600 times is slow on a busy machine.
    writeFileSync(at('swap.sh'), `sleep() { :; }\n${SWAP_SCRIPT}`)
    return spawnSync('/bin/sh', [at('swap.sh'), String(pid), bundle, next, flag], { env }).status
  }
  const told = listenTo(updater)
  return { at, program, makeBundle, bundle, feed, application, quit, updater, told, installed, starts, swap }
}
type Mac = ReturnType<typeof setUp>

test('an update is downloaded once, and swapped in and started after the application has ended', async () => {
  const { at, feed, application, quit, updater, told, installed, starts } = setUp()
  // The second call returns at once because a check is already running. The third finds the
  // prepared update and only announces it again, so the feed is asked just twice: for the manifest
  // and for the file.
  await Promise.all([updater.checkForUpdates(), updater.checkForUpdates()])
  await updater.checkForUpdates()
  // Duplicates are removed because progress may be reported several times.
  expect([...new Set(told)]).toEqual([
    'checking-for-update',
    'update-available',
    'download-progress',
    'update-downloaded',
  ])
  expect(told.slice(-2)).toEqual(['update-downloaded', 'update-downloaded'])
  expect(feed.asked).toEqual([expect.stringMatching(/update\.json\?t=\d+$/), 'https://feed.test/file'])

  updater.quitAndInstall()
  expect(quit).toHaveBeenCalledOnce()
  // The update has already been handed over, so there is nothing left to install on exit.
  expect(updater.installAfterExit(false)).toBe(false)
  expect(installed()).toBe('1.0.0')
  application.kill()
  await starts('1.0.1')
  expect([installed(), readdirSync(at('work/unpacked'))]).toEqual(['1.0.1', []])
})

// Each row spoils one thing before the check. The last column is the last thing the updater tells:
// an event's name, or the message of its error.
test.for<[string, (mac: Mac) => unknown, string]>([
  ['the same version', ({ feed }) => (feed.manifest.version = '1.0.0'), 'update-not-available'],
  [
    'another processor',
    ({ feed }) => (feed.manifest.files = { arm64: { ...feed.manifest.files.x64 } }),
    'update-not-available',
  ],
  ['no manifest', ({ feed }) => (feed.status.manifest = 404), 'update manifest: HTTP 404'],
  [
    'another key',
    ({ feed }) => (feed.signer = generateKeyPairSync('ed25519').privateKey),
    'update manifest: signature or shape does not check out',
  ],
  [
    'a bundle that cannot be written',
    ({ bundle }) => rmSync(bundle, { recursive: true }),
    '앱 폴더에 쓸 수 없어 업데이트할 수 없어요 — 응용 프로그램 폴더로 옮겨 주세요',
  ],
  ['no file', ({ feed }) => (feed.status.file = 500), 'update download: HTTP 500'],
  [
    'a changed file',
    ({ feed }) => feed.file.fill(1, 0, 1),
    'update download: the file does not match the manifest',
  ],
  ['a broken zip', ({ program }) => program('ditto', 'exit 1'), 'update: could not unpack the zip'],
  ['an empty zip', ({ program }) => program('ditto', 'exit 0'), 'update: no pelmoria.app in the zip'],
  [
    'a bad code signature',
    ({ program }) => program('codesign', 'exit 1'),
    'update: the new app does not verify',
  ],
])('nothing is ready after %s', async ([, prepare, last]) => {
  const mac = setUp()
  prepare(mac)
  await mac.updater.checkForUpdates()
  expect(mac.told.at(-1)).toBe(last)
  expect(mac.updater.installAfterExit(true)).toBe(false)
})

// Here the update is ready first, and the trouble comes between the check and the installation.
test.for<[string, (mac: Mac) => unknown]>([
  ['another build has taken the place', ({ makeBundle, bundle }) => makeBundle(bundle, '1.5.0')],
  ['the script cannot be written', ({ at }) => rmSync(at('work'), { recursive: true })],
])('no swap and no quit, but an error, when %s', async ([, happen]) => {
  const mac = setUp()
  await mac.updater.checkForUpdates()
  happen(mac)
  mac.updater.quitAndInstall()
  expect(mac.quit).not.toHaveBeenCalled()
  expect(mac.told.at(-1)).toBe('update: the swap could not start')
})

const failingMv = (from: string) => `case "$1" in ${from}) exit 1;; esac; exec /bin/mv "$@"`

// The first row leaves the old bundle untouched and ends with 1. In the last, the move fails and
// the copy leaves a half-made folder, so the old bundle has to be put back; 1.0.0 starts and the
// code is still 0.
test.for([
  { when: 'the old bundle cannot be moved', programs: { mv: 'exit 1' }, status: 1, version: '1.0.0' },
  {
    when: 'the new one can only be copied',
    programs: { mv: failingMv('*/next/pelmoria.app') },
    status: 0,
    version: '1.0.1',
  },
  {
    when: 'the copy breaks off too',
    programs: { mv: failingMv('*/next/pelmoria.app'), ditto: 'mkdir "$2"; exit 1' },
    status: 0,
    version: '1.0.0',
  },
])('the script starts $version when $when', async ({ programs, status, version }) => {
  const { application, program, swap, installed, starts } = setUp()
  for (const [name, text] of Object.entries(programs)) program(name, text)
  application.kill()
  // Waits until Node has noticed the exit. `spawnSync` blocks the event loop, so the ended process
  // could otherwise still count as present while the script runs.
  await once(application, 'exit')
  expect([swap('1'), installed()]).toEqual([status, version])
  await starts(version)
})

test('the script gives up on an application that does not end, and starts nothing unasked', async () => {
  const { at, application, swap, installed } = setUp()
  // The application is still running here, so the script ends with 1 and leaves 1.0.0 in place.
  expect([swap('1'), installed()]).toEqual([1, '1.0.0'])
  application.kill()
  await once(application, 'exit')
  // With flag '0' the bundle is swapped, but the missing `started` file shows that nothing was
  // launched.
  expect([swap('0'), installed(), existsSync(at('started'))]).toEqual([0, '1.0.1', false])
})
