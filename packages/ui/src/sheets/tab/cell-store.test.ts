/*
 * Drives a `CellStore` with key presses and clicks against a sheet held in memory, and checks the
 * stored values and the selected cell. Both writers share the `sheet` variable: a stored entry
 * changes it through `apply`, and `write` replaces it whole. Either way `sync` runs again, as in a
 * render, so the store sees the new version.
 */
import { expect, test } from 'vitest'
import { cellOf, sheetOf } from '../../../testing/sheet-files'
import { type SheetFile, serializeSheet } from '../file/sheet-file'
import { applySheetOp } from '../file/sheet-op'
import { CellStore } from './cell-store'

/** One sheet file, which the person fills by keys and the agent by `write`. */
const openSheet = (...tabs: object[]) => {
  let sheet = sheetOf(...tabs)
  const cells = new CellStore(() => {})
  const file = () => ({ name: 'a.json', text: serializeSheet(sheet), updatedAt: 1 })
  const show = () =>
    cells.sync({
      // Nothing is awaited here, so the new sheet is stored and synced before the call returns,
      // and tests can read the values right after a key.
      apply: async (_, op) => {
        sheet = applySheetOp(sheet, op)
        show()
      },
      fileToShow: file,
      read: () => sheet,
      withPendingEdits: () => sheet,
      hasFile: () => true,
      isInGrid: () => true,
    })
  const write = (...tabs: object[]) => {
    sheet = sheetOf(...tabs)
    return show()
  }
  const press = (...keys: string[]) => {
    for (const key of keys) {
      const isKey = cells.pressKey(
        { key, shiftKey: false, metaKey: false, ctrlKey: false, altKey: false },
        true,
      )
      // The browser puts letters into the cell's input, which then reports its whole text.
      if (!isKey && key.length === 1) cells.editCell('cell', (cells.edit?.text ?? '') + key)
    }
  }
  const click = (ref: string, extend = false) => cells.press(cellOf(ref), extend, false)
  const valuesIn = (at = 0) =>
    Object.fromEntries(
      [...((sheet as SheetFile).tabs[at]?.cells ?? [])].map(([ref, { value }]) => [ref, value]),
    )
  show()
  return { cells, write, press, click, valuesIn }
}

// `=1+` is unfinished, so ArrowLeft stays in it, but `=1+2` is complete and ArrowDown leaves. Two
// Tabs from A1 keep column A as the row's start, so Enter in C1 goes to A2.
test.each<[string, string[], object, string]>([
  ['an arrow key ends an entry', ['5', 'ArrowDown'], { A1: 5, B1: 'old' }, 'A2'],
  ['but not a change', ['ArrowRight', 'F2', 'ArrowLeft', '!', 'Enter'], { B1: 'old!' }, 'B2'],
  [
    'nor an unfinished formula',
    ['=', '1', '+', 'ArrowLeft', '2', 'ArrowDown'],
    { A1: '=1+2', B1: 'old' },
    'A2',
  ],
  ['Escape leaves what the cell held', ['ArrowRight', 'x', 'Escape', 'Tab'], { B1: 'old' }, 'C1'],
  ['Delete empties it', ['ArrowRight', 'Delete'], {}, 'B1'],
  [
    'Enter goes to where the row began',
    ['1', 'Tab', '2', 'Tab', '3', 'Enter'],
    { A1: 1, B1: 2, C1: 3 },
    'A2',
  ],
])('%s', (_, keys, values, ref) => {
  const { cells, press, valuesIn } = openSheet({ cells: { B1: 'old' } })
  press(...keys)
  expect([valuesIn(), cells.ref]).toEqual([values, ref])
})

test('pressed cells go into a formula that waits for them', () => {
  const { press, click, valuesIn } = openSheet({})
  press('=')
  click('B5')
  press('*', '(')
  click('B6')
  // Replaces the `B6` just inserted by the range from it, `B6:C7`. `B5` stays, since typing `*`
  // after it has fixed it.
  click('C7', true)
  press('Enter')
  expect(valuesIn()).toEqual({ A1: '=B5*(B6:C7)' })
})

test('an entry goes on after a press outside the grid, and begins anew after one on its cell', () => {
  const { cells, press, click, valuesIn } = openSheet({})
  for (const isPressed of [false, true]) {
    press('1')
    cells.leaveCell(true)
    if (isPressed) click('A1')
    cells.returnToCell(true)
    // Enter and ArrowUp lead back to A1 for the second round. There the click has dropped the
    // interrupted state, so `2` replaces the `1` instead of making 12.
    press('2', 'Enter', 'ArrowUp')
    expect(valuesIn()).toEqual({ A1: isPressed ? 2 : 12 })
  }
})

test('what is typed stays in its row and its tab while the agent changes others', () => {
  const { cells, write, press, click, valuesIn } = openSheet({
    name: '1월',
    cells: { A1: '김밥', A2: '라면' },
  })
  click('B2')
  press('4')
  // The new first row moves the edited cell from B2 to B3. The selection stays at B2 until Tab
  // ends the edit, and then goes on from B3 to C3.
  write({ name: '1월', cells: { A1: '순대', A2: '김밥', A3: '라면' } })
  press('5', 'Tab')
  expect([valuesIn(), cells.ref]).toEqual([{ A1: '순대', A2: '김밥', A3: '라면', B3: 45 }, 'C3'])

  press('6')
  write({ name: '2월', cells: { A1: '라면' } })
  press('7', 'Enter')
  expect([valuesIn(), cells.ref]).toEqual([{ A1: '라면', C1: 67 }, 'B2'])

  cells.openTab('요약')
  write({ name: '2월' }, { name: '요약' })
  press('8')
  // The open edit keeps the removed tab on screen, so `89` does not end up in the tab that
  // remains.
  expect(write({ name: '2월' }).tab?.name).toBe('요약')
  press('9', 'Enter')
  expect(valuesIn()).toEqual({})
})

test('the selection goes along with its row when an edit ends, and the entry goes on there', () => {
  const { cells, write, press, click, valuesIn } = openSheet({ cells: { A1: '김밥', A2: '라면' } })
  // B2 belongs to the inserted row here, so an entry that stayed at B2 would overwrite its 3.
  const three = { A1: '순대', A2: '김밥', A3: '라면', B2: 3 }
  click('B2')
  press('4')
  write({ cells: three })
  cells.leaveCell(true)
  cells.returnToCell(true)
  press('5')
  write({ cells: { A1: '어묵', A2: '순대', A3: '김밥', A4: '라면', B3: 3, B4: 4 } })
  press('Escape', '6', 'Enter')
  expect([valuesIn(), cells.ref]).toEqual([
    { A1: '어묵', A2: '순대', A3: '김밥', A4: '라면', B3: 3, B4: 6 },
    'B5',
  ])
})

test('only a tab that the person has removed gives way while they work in it, and the next shows from its start', () => {
  const { cells, write } = openSheet({ name: '1월' }, { name: '2월' })
  cells.showChange({ op: 'removeTab', name: '2월' })
  expect(write({ name: '2월' }).tab?.name).toBe('1월')

  cells.openTab('2월')
  write({ name: '1월' }, { name: '2월' })
  cells.press({ col: 0, row: 500 }, false, false)
  // Must come before the `write`, since the store looks the tab up among those on screen and later
  // compares the object. Without this call the tab would stay, as `isInGrid` is true here.
  cells.showChange({ op: 'removeTab', name: '2월' })
  expect([write({ name: '1월' }).tab?.name, cells.ref]).toEqual(['1월', 'A1'])
})
