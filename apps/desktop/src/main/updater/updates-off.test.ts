/*
 * Runs the self-update decision through a table of builds, where a row lists only what differs
 * from a packaged Linux build with a feed file, and then checks which paths count as a macOS
 * bundle.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, test } from 'vitest'
import { bundleOf } from '../platform'
import { updatesOff } from './updates-off'

type Case = Partial<Parameters<typeof updatesOff>[0]> & { feed?: boolean }

// Rows with several reasons fix the precedence: the environment variable wins over the store, and
// the store over a missing feed file. An ad-hoc signed Mac build updates even without that file.
test.for<[Case, string | null]>([
  [{}, null],
  [{ packaged: false }, 'dev'],
  [{ env: { PELMORIA_NO_UPDATE: '1' }, platform: 'win32', store: true }, 'dev'],
  [{ platform: 'win32', store: true, feed: false }, 'store'],
  [{ platform: 'darwin', adhoc: () => true, feed: false }, null],
  [{ platform: 'darwin', feed: false }, 'dev'],
  [{ platform: 'win32' }, 'portable'],
  [{ platform: 'win32', installed: () => true }, null],
])('%j gives %s', ([{ feed = true, ...build }, why]) => {
  const resourcesPath = tempFolder()
  // An empty file will do, since only its existence is tested.
  if (feed) writeFileSync(path.join(resourcesPath, 'app-update.yml'), '')
  const no = () => false
  expect(
    updatesOff({
      packaged: true,
      resourcesPath,
      env: {},
      platform: 'linux',
      adhoc: no,
      installed: no,
      store: false,
      ...build,
    }),
  ).toBe(why)
})

test('the folders above an unpacked archive are never taken for a bundle, which an update would replace', () => {
  expect(bundleOf('/Applications/pelmoria.app/Contents/MacOS/pelmoria.mjs')).toBe(
    '/Applications/pelmoria.app',
  )
  expect(bundleOf('/Users/me/Downloads/pelmoria/pelmoria.mjs')).toBeUndefined()
})
