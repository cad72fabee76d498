/*
 * Renames real files in a temporary folder and checks that a renaming happens completely or not at
 * all. `folderOf` gives each file its own name as content, so the content shows which file ended
 * up under a name.
 */
import { readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { renameInOrder } from './move-files'
import { EDIT_COPY } from './texts'

const folderOf = (...names: string[]) => {
  const dir = tempFolder()
  for (const name of names) writeFileSync(join(dir, name), name)
  const contentByName = () =>
    Object.fromEntries(readdirSync(dir).map((name) => [name, readFileSync(join(dir, name), 'utf8')]))
  return { dir, contentByName }
}

test('files swap their names', () => {
  const { dir, contentByName } = folderOf('a', 'b', 'c')
  expect(renameInOrder(dir, ['a', 'b', 'c'], ['b', 'a', 'c'], ['a', 'b', 'c'])).toEqual([
    { from: 'b', to: 'a' },
    { from: 'a', to: 'b' },
  ])
  expect(contentByName()).toEqual({ a: 'b', b: 'a', c: 'c' })
})

// The stranger and the link are refused before any file moves. In the fourth row `a` is already
// placed as `b` when `c` turns out to be taken, so the rollback must undo a finished placement.
test.each([
  ['no new names', ['a', 'b'], null, EDIT_COPY.reorderNames],
  ['a name of a stranger', ['a', 'b'], ['b', 'stranger'], EDIT_COPY.reorderTaken],
  ['a name of a dangling link', ['a', 'b'], ['b', 'link'], EDIT_COPY.reorderTaken],
  ['a second placement that fails', ['a', 'b'], ['b', 'c'], EDIT_COPY.reorderTaken],
  ['a file that is gone', ['a', 'gone'], ['x', 'y'], EDIT_COPY.reorderFailed],
])('%s leaves every file under its old name', (_, names, next, text) => {
  const { dir } = folderOf('a', 'b', 'c', 'stranger')
  symlinkSync('nowhere', join(dir, 'link'))
  // The anchors also rule out a rollback message appended after the reason.
  expect(() => renameInOrder(dir, ['a', 'b', 'c'], names, next)).toThrow(new RegExp(`^${text}$`))
  // The listing includes dot files, so a leftover hidden name or plan would fail here.
  expect(readdirSync(dir).sort()).toEqual(['a', 'b', 'c', 'link', 'stranger'])
  for (const name of ['a', 'b', 'c']) expect(readFileSync(join(dir, name), 'utf8')).toBe(name)
})
