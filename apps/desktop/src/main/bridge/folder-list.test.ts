/*
 * Tests the folder chooser against a real temporary folder, with a recording platform in place of
 * the windows. Each test first asks the window for a folder, because the channels answer a page
 * only while such a question is open.
 */
import { mkdir, mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import { registerFolderList } from './folder-list'

/**
 * The promise `chosen` is returned inside an object. Returned bare, it would make this async
 * function wait until the question is settled.
 */
const openFolderList = async () => {
  const root = await mkdtemp(path.join(tmpdir(), 'pelmoria-folders-'))
  onTestFinished(() => rm(root, { recursive: true }))
  const platform = new RecordingPlatform(root)
  const window = await platform.openWindow({ page: '', title: '', width: 1, height: 1, background: '' })
  return { root, platform, window, chosen: registerFolderList(platform)(window, root) }
}

test('lists folders and links to them in natural order, without files and hidden ones', async () => {
  const { root, window } = await openFolderList()
  // Plain text order would put "v10" before "v2", so these names show that the numbers are
  // compared.
  for (const name of ['v10', 'v2', '.git']) await mkdir(path.join(root, name))
  await writeFile(path.join(root, 'file'), '')
  await symlink(path.join(root, 'v2'), path.join(root, 'v3'))
  // This link has no target, so "v4" must be absent from the list.
  await symlink(path.join(root, 'nothing'), path.join(root, 'v4'))
  expect(await window.ask('folderList:list', root)).toEqual({
    path: root,
    parent: path.dirname(root),
    folders: ['v2', 'v3', 'v10'].map((name) => ({ name, path: path.join(root, name) })),
  })
  await expect(window.ask('folderList:list', path.join(root, 'file'))).rejects.toThrow('열 수 없어요')
})

test.each(['', '..', '../out', 'a/b', 7])('makes no folder named %j', async (name) => {
  const { root, window } = await openFolderList()
  await expect(window.ask('folderList:make', root, name)).rejects.toThrow('쓸 수 없는 이름')
  expect(await readdir(root)).toEqual([])
})

test('only the page that was asked sees folders, and only until it has answered or gone', async () => {
  const { root, platform, window, chosen } = await openFolderList()
  await expect(platform.strangerAsks('folderList:list', root)).rejects.toThrow('unauthorized')
  // A reload settles the question with null, and from then on the same window is refused.
  window.happens('reloaded')
  expect(await chosen).toBeNull()
  await expect(window.ask('folderList:list', root)).rejects.toThrow('unauthorized')
})
