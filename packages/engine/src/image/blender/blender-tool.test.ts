/*
 * Checks how Blender is found, which arguments and environment it gets, and how its version is
 * read. The search runs against made-up platforms and file lists, so the tables give the same
 * result on every PC. The last test starts real programs instead.
 */
import { expect, test } from 'vitest'
import { testWith } from '../../../testing/test-with'
import { blenderArgs } from './blender-args'
import { blenderEnv } from './blender-env'
import { BlenderTool } from './blender-tool'
import { findBlender } from './find-blender'

const FOUNDATION = 'D:\\Apps\\Blender Foundation'
/**
 * The quoted entry with a trailing backslash must still lead to C:\my tools\blender.exe, while
 * "tools" and "\tools" must find nothing, since neither is a full path.
 */
const windows = { ProgramFiles: 'D:\\Apps', Path: 'tools;\\tools;"C:\\my tools\\"' }
/**
 * Deliberately unsorted. "Blender 5 beta" and "Other" do not fit the name pattern, so their
 * folders are never tried.
 */
const versions = ['Blender 3.6', 'Blender', 'Blender 4.2', 'blender 4.10', 'Blender 5 beta', 'Other']

// The last column is the index of the expected file. 4.10 beats 4.2 because the parts compare as
// numbers, and a folder without a version comes after 3.6.
test.each([
  ['linux', { PATH: 'tools:/opt/b' }, ['tools/blender', '/opt/b/blender', '/usr/bin/blender'], 1],
  ['linux', { PATH: 'tools' }, ['tools/blender', '/usr/local/bin/blender', '/usr/bin/blender'], 2],
  ['linux', {}, ['/opt/blender/blender'], null],
  ['darwin', {}, ['/me/Applications/Blender.app/Contents/MacOS/Blender'], 0],
  ['win32', windows, [`${FOUNDATION}\\Blender 4.2\\blender.exe`, 'C:\\my tools\\blender.exe'], 1],
  ['win32', windows, ['3.6', '4.2', '4.10'].map((one) => `${FOUNDATION}\\blender ${one}\\blender.exe`), 2],
  ['win32', windows, [`${FOUNDATION}\\Blender\\blender.exe`, `${FOUNDATION}\\Blender 3.6\\blender.exe`], 1],
  [
    'win32',
    windows,
    ['tools\\blender.exe', '\\tools\\blender.exe', `${FOUNDATION}\\Other\\blender.exe`],
    null,
  ],
] as const)('on %s with %j, of %j it finds number %j', (platform, env, files, found) => {
  // Windows ignores case in file names, so "blender 3.6" in a row matches "Blender 3.6" in the
  // listing.
  const same = (a: string) => (b: string) =>
    platform === 'win32' ? a.toLowerCase() === b.toLowerCase() : a === b
  const path = findBlender({
    platform,
    env,
    home: '/me',
    exists: (file) => files.some(same(file)),
    list: (folder) => (folder === FOUNDATION ? [...versions] : []),
  })
  // A null path matches no file, so findIndex gives -1, which the table writes as null.
  expect(files.findIndex(same(path ?? ''))).toBe(found ?? -1)
})

// 10.0.1 guards against comparing versions as text. "ok" and null hold no number, count as 0.0 and
// leave the option out.
test.each([
  ['4.1.1', false],
  ['4.2.0', true],
  ['5.0', true],
  ['10.0.1', true],
  ['ok', false],
  [null, false],
])('version %j is kept offline: %j', (version, offline) => {
  const args = blenderArgs({
    wrapper: '/job/render.py',
    config: '/job/config.json',
    scene: '/a.blend',
    version,
  })
  expect(args.includes('--offline-mode')).toBe(offline)
})

test('Blender gets no keys and nothing that leads its Python elsewhere', () => {
  const env = { PATH: '/bin', HOME: '/me', OPENAI_API_KEY: 'secret', PYTHONPATH: '/evil', LANG: undefined }
  expect(blenderEnv(env)).toEqual({ PATH: '/bin', HOME: '/me', PYTHONNOUSERSITE: '1' })
})

testWith('blender')('the installed Blender is found and names its version', async () => {
  const tool = new BlenderTool()
  const { path, version } = await tool.status()
  expect([path, version]).toEqual([expect.stringMatching(/blender$/), expect.stringMatching(/^\d+\.\d+/)])
  expect(await tool.current()?.version()).toBe(version)
  expect(await new BlenderTool({ find: () => null }).status()).toEqual({ path: null, version: null })
  // Node exits with 0 but its output names no Blender version, hence "ok"; a program that cannot
  // start gives null.
  expect(await new BlenderTool({ find: () => process.execPath }).status()).toMatchObject({ version: 'ok' })
  expect(await new BlenderTool({ find: () => '/no/blender' }).status()).toMatchObject({ version: null })
})
