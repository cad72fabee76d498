import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { applicationDataFolder, downloadsFolder } from './person-folders'

test.each([
  ['linux', {}, '/home/a/.config/x'],
  ['linux', { XDG_CONFIG_HOME: '/c' }, '/c/x'],
  ['darwin', {}, '/home/a/Library/Application Support/x'],
  ['win32', { APPDATA: 'C:\\Users\\a\\Roaming' }, 'C:\\Users\\a\\Roaming\\x'],
] as const)('the data folder on %s with %o', (platform, env, folder) => {
  expect(applicationDataFolder('x', { platform, env, home: '/home/a' })).toBe(folder)
})

test('the downloads folder has the name that the person’s desktop gave it', async () => {
  const home = await mkdtemp(path.join(tmpdir(), 'pelmoria-home-'))
  const world = { platform: 'linux', env: {}, home } as const
  expect(downloadsFolder(world)).toBe(path.join(home, 'Downloads'))
  await mkdir(path.join(home, '.config'))
  await writeFile(
    path.join(home, '.config', 'user-dirs.dirs'),
    '# names\nXDG_DOWNLOAD_DIR="$HOME/다운로드"\n',
  )
  expect(downloadsFolder(world)).toBe(path.join(home, '다운로드'))
  await rm(home, { recursive: true })
})
