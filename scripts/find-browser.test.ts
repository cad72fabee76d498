/*
 * Checks the browser search with invented platforms, environments and installed files, so that the
 * result does not depend on the machine running the tests. Each row of the table goes through
 * `search` into `findBrowser`, where a lookup in the row's own list replaces the check on disk.
 */
import { expect, test } from 'vitest'
import { findBrowser } from './find-browser.mjs'

/**
 * Compares exact strings, so a row must spell a path just as `browserPlaces` joins it, with
 * backslashes for win32.
 */
const search = (platform: NodeJS.Platform, env: NodeJS.ProcessEnv, ...installed: string[]) =>
  findBrowser({ platform, env, exists: (file) => installed.includes(file) })

// In the third row, ':.:bin' yields no folder that starts with '/', so not even '/chromium' is
// tried.
test.each<[string, string | undefined, NodeJS.Platform, NodeJS.ProcessEnv, string[]]>([
  [
    'the named one first',
    '/my/browser',
    'linux',
    { PELMORIA_BROWSER: '/my/browser', PATH: '/usr/bin' },
    ['/my/browser', '/usr/bin/chromium'],
  ],
  [
    'the better kind, wherever it stands on the path',
    '/b/google-chrome',
    'linux',
    { PATH: '/a:/b' },
    ['/a/chromium', '/b/google-chrome'],
  ],
  [
    'never from the working folder',
    undefined,
    'linux',
    { PATH: ':.:bin' },
    ['chromium', 'bin/chromium', '/chromium'],
  ],
  [
    'an application of this person only',
    '/Users/me/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    'darwin',
    { HOME: '/Users/me', PATH: '/opt/homebrew/bin' },
    ['/opt/homebrew/bin/chromium', '/Users/me/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'],
  ],
  [
    'a program folder',
    'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
    'win32',
    { PROGRAMFILES: 'C:\\Program Files', 'PROGRAMFILES(X86)': 'C:\\Program Files (x86)' },
    ['C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe'],
  ],
])('finds %s', (_, found, platform, env, installed) => {
  expect(search(platform, env, ...installed)).toBe(found)
})

// Chromium is on the path here, so a silent fallback would return it and fail the test.
test('a named browser that is not there is an error, not a reason to take another', () => {
  expect(() => search('linux', { PELMORIA_BROWSER: '/gone', PATH: '/usr/bin' }, '/usr/bin/chromium')).toThrow(
    '/gone',
  )
})
