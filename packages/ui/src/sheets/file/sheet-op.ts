import { type Fields, fields } from '@pelmoria/contract'
import { colName, parseRef, rangeCells, refName } from '../formula/refs'
import type { CellFormat } from './cell-format'
import { typed } from './cell-text'
import { withFormat } from './format-edit'
import {
  columnWidth,
  emptyTab,
  freeTabName,
  MAX_TAB_NAME,
  MAX_TABS,
  readCells,
  readSheet,
  type SheetFile,
  type SheetJson,
  type StoredValue,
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
  if (!tab) return sheet
  if (op.op === 'set') return withCell(sheet, tab, op.ref, typed(op.value))
  const changed = changedFields(sheet, tab, op)
  return changed ? readSheet(withTab(json, tab, { ...tab.json, ...changed })) : sheet
}

const withTab = (json: SheetJson, tab: TabRecord, edited: Fields): SheetJson => ({
  ...json,
  tabs: json.tabs.map((one) => (one === tab.json ? edited : one)),
})

/** The person waits for this edit after every cell, so it reads only that cell anew. */
const withCell = (sheet: SheetFile, tab: TabRecord, ref: string, value: StoredValue): SheetFile => {
  const cell = parseRef(ref)
  if (!cell) return sheet
  const name = refName(cell)
  const cells = new Map(tab.cells)
  const read = value === null ? undefined : readCells({ [name]: value }).get(name)
  if (read) cells.set(name, read)
  else cells.delete(name)
  const spellings = new RegExp(`^\\$?${colName(cell.col)}\\$?${cell.row + 1}$`, 'i')
  const json = { ...tab.json, cells: withEntry(tab.json.cells, name, value, spellings) }
  const tabs = sheet.tabs.map((one) => (one === tab ? { ...tab, cells, json } : one)) as SheetFile['tabs']
  return { ...sheet, tabs, json: withTab(sheet.json, tab, json) }
}

const changedFields = (
  sheet: SheetFile,
  tab: TabRecord,
  op: Exclude<SheetOp, { op: 'addTab' | 'set' }>,
): Fields | undefined => {
  switch (op.op) {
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
      return {
        widths: withEntry(tab.json.widths, op.col, columnWidth(op.width), new RegExp(`^${op.col}$`, 'i')),
      }
  }
}

/** Sets an entry in the place of its first spelling, or else at the end, and drops the others. Null removes it. */
const withEntry = (json: unknown, key: string, value: unknown, spellings: RegExp): Fields => {
  const before = fields(json)
  const after: Fields = Object.create(null) // a file may have the key "__proto__"
  for (const other of Object.keys(before)) after[spellings.test(other) ? key : other] = before[other]
  if (value === null) delete after[key]
  else after[key] = value
  return after
}
