import { expect, test } from 'vitest'
import { emptySheet, serializeSheet } from '../file/sheet-file'
import { PendingEdit, SheetVersions } from './sheet-versions'

test('the list brings back the very sheet that the edit showed, and the edit is not made twice', () => {
  const versions = new SheetVersions()
  const edit = new PendingEdit('a.json', { op: 'addTab', name: '' })
  const listed = emptySheet('예산')
  const shown = edit.applyTo(listed)
  const text = serializeSheet(shown)
  versions.cache('a.json', text, edit.applyTo(listed))

  expect(versions.read({ name: 'a.json', text })).toBe(shown)
  expect(edit.applyTo(shown).tabs).toHaveLength(2)
})
