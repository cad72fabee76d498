import type { Fields } from '@pelmoria/contract'
import { parseRef, rangeCells, refName } from '../formula/refs'
import type { CellFormat } from './cell-format'
import { typed } from './cell-text'
import { withFormat } from './format-edit'
import {
  columnWidth,
  emptyTab,
  entriesOf,
  freeTabName,
  MAX_TAB_NAME,
  MAX_TABS,
  readSheet,
  type SheetFile,
  type TabRecord,
} from './sheet-file'

export type SheetOp =
  | { op: 'set'; tab: string; ref: string; value: string }
  /** A field that is given as undefined is cleared. */
  | { op: 'format'; tab: string; range: string; format: CellFormat }
  | { op: 'addTab'; name: string }
  | { op: 'renameTab'; tab: string; name: string }
  | { op: 'width'; tab: string; col: string; width: number }

/** Gives the same sheet when the operation does not apply. */
export const applySheetOp = (sheet: SheetFile, op: SheetOp): SheetFile => {
  const { json, tabs } = sheet
  if (op.op === 'addTab') {
    if (tabs.length >= MAX_TABS) return sheet
    return readSheet({ ...json, tabs: [...json.tabs, emptyTab(freeTabName(op.name, tabs))] })
  }
  const tab = tabs.find(({ name }) => name === op.tab)
  const fields = tab && changedFields(sheet, tab, op)
  if (!fields) return sheet
  const edited = json.tabs.map((one) => (one === tab.json ? { ...tab.json, ...fields } : one))
  return readSheet({ ...json, tabs: edited })
}

const changedFields = (
  sheet: SheetFile,
  tab: TabRecord,
  op: Exclude<SheetOp, { op: 'addTab' }>,
): Fields | undefined => {
  switch (op.op) {
    case 'set': {
      const cell = parseRef(op.ref)
      if (!cell) return undefined
      const canonical = (key: string) => key.replaceAll('$', '').toUpperCase()
      return { cells: withEntry(tab.json.cells, refName(cell), typed(op.value), canonical) }
    }
    case 'format': {
      const area = rangeCells(op.range)
      return area && { format: withFormat(tab, op.range.toUpperCase(), area, op.format) }
    }
    case 'renameTab': {
      const name = op.name.trim().slice(0, MAX_TAB_NAME)
      return name === '' || sheet.tabs.some((other) => other.name === name) ? undefined : { name }
    }
    case 'width':
      if (!/^[A-Z]{1,2}$/.test(op.col) || !Number.isFinite(op.width)) return undefined
      return { widths: withEntry(tab.json.widths, op.col, columnWidth(op.width), (key) => key.toUpperCase()) }
  }
}

/** Sets an entry in the place of its first spelling, or else at the end, and drops the others. Null removes it. */
const withEntry = (
  json: unknown,
  key: string,
  value: unknown,
  canonical: (key: string) => string,
): Fields => {
  const entries = entriesOf(json)
  const others = entries.filter(([other]) => canonical(other) !== key)
  const place = entries.findIndex((entry, at) => entry !== others[at])
  if (value !== null) others.splice(place < 0 ? others.length : place, 0, [key, value])
  return Object.fromEntries(others)
}
