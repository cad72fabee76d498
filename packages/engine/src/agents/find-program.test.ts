/*
 * Checks how a program is found through the PATH variable and how the file found is turned into a
 * command to start. The file system is replaced by a list of paths, so Windows and Linux rules can
 * be tested on either platform.
 */
import { expect, test } from 'vitest'
import { findInPath, launchOf } from './find-program'

/**
 * Paths are compared exactly, so a result must match in case and separators too.
 */
const files = (...paths: string[]) => ({ exists: (path: string) => paths.includes(path) })

test.each([
  [
    'folders count before extensions',
    { Path: 'C:\\a;C:\\b' },
    ['C:\\b\\x.exe', 'C:\\a\\x.cmd'],
    'C:\\a\\x.cmd',
  ],
  [
    'quotes and empty entries are passed over',
    { PATH: ';"C:\\a b"; ' },
    ['C:\\a b\\x.exe'],
    'C:\\a b\\x.exe',
  ],
  [
    'the person says what runs',
    { PATH: 'C:\\a', PathExt: '.PY;' },
    ['C:\\a\\x.exe', 'C:\\a\\x.py'],
    'C:\\a\\x.py',
  ],
  ['a shell script of npm is no Windows program', { PATH: 'C:\\a' }, ['C:\\a\\x'], null],
])('on Windows %s', (_, env, paths, found) => {
  expect(findInPath('x', env, 'win32', files(...paths).exists)).toBe(found)
})

test('a name with an extension is looked up as it is, and elsewhere there are none', () => {
  expect(findInPath('x.js', { PATH: 'C:\\a' }, 'win32', files('C:\\a\\x.js').exists)).toBe('C:\\a\\x.js')
  // The first folder holds only "x.exe", which does not count on Linux, so the search goes on to
  // "/b".
  expect(findInPath('x', { PATH: '/a:/b' }, 'linux', files('/a/x.exe', '/b/x').exists)).toBe('/b/x')
})

test('what a project brings along is not taken for a program of this PC', () => {
  // The relative paths do exist here, so only skipping relative PATH entries leads to "/b/x".
  const { exists } = files('node_modules/.bin/x', 'x', '/b/x')
  expect(findInPath('x', { PATH: './node_modules/.bin:.:/b' }, 'linux', exists)).toBe('/b/x')
})

test('a shim stands for its native program or its script', () => {
  const script = 'C:\\npm\\node_modules\\tool\\run.js'
  const windows = { platform: 'win32', nodePath: () => 'node.exe', ...files(script) } as const
  // The upper-case extension shows that shims are recognised regardless of case.
  const launch = (machine: Parameters<typeof launchOf>[0], found = 'C:\\npm\\x.CMD') =>
    launchOf(machine, found, ['tool', 'run.js'])

  expect(launch(windows)).toEqual({ command: 'node.exe', args: [script] })
  expect(launch({ ...windows, nodePath: () => null })).toBe('no-node')
  // The empty list replaces `exists`, so the shim is there but its script is not.
  expect(launch({ ...windows, ...files() })).toBe('not-installed')
  expect(launch(windows, 'C:\\x.exe')).toEqual({ command: 'C:\\x.exe', args: [] })
  const native = { command: 'native.exe', args: [] }
  // The script exists here too, so this shows that a native program takes precedence over it.
  expect(launchOf(windows, 'C:\\npm\\x.bat', ['tool', 'run.js'], () => native)).toBe(native)
})
