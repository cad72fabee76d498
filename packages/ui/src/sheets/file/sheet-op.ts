import { type Fields, fields } from '@pelmoria/contract'
import { formulaAfterMoves } from '../formula/formula-at'
import { colName, parseRef, rangeCells, refName } from '../formula/refs'
import type { CellFormat } from './cell-format'
import { formatTyped, isFormula, parseTyped } from './cell-text'
import { formatAt } from './format-at'
import { withFormat } from './format-edit'
import { movedLine, typedCell } from './moved-cell'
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

/**
 * An exact value, for a paste or an undo. Null removes the cell. With `from`, the cell changes only if it still has
 * that value.
 */
export type CellChange = [ref: string, value: StoredValue, from?: StoredValue]

export interface TabChange {
  tab: string
  cells: CellChange[]
}

export interface FormatsChange {
  from: unknown
  to: unknown
}

export type SheetOp =
  /** `ref` is the cell's name in `seen`, the tab that the person typed into. */
  | { op: 'set'; tab: string; ref: string; value: string; seen?: TabRecord }
  /** A field that is undefined is removed. */
  | { op: 'format'; tab: string; range: string; format: CellFormat }
  | { op: 'addTab'; name: string }
  | { op: 'renameTab'; tab: string; name: string }
  | { op: 'width'; tab: string; col: string; width: number }
  /**
   * `follow` are the updated formulas that refer to moved cells, in any tab. If a pasted cell and one of them have the
   * same place, the pasted cell wins.
   */
  | ({ op: 'put'; formats?: FormatsChange; follow?: TabChange[] } & TabChange)
  /** Replaces a tab's formats, unless somebody has changed them since. */
  | ({ op: 'formats'; tab: string } & FormatsChange)
  /** Removes only an empty tab. */
  | { op: 'removeTab'; name: string }

/** Returns the same object when the operation does not apply. */
export const applySheetOp = (sheet: SheetFile, op: SheetOp): SheetFile => {
  const { json, tabs } = sheet
  if (op.op === 'put' && op.follow) {
    const { follow, ...rest } = op
    // First the formulas that refer to moved cells, so that a pasted cell wins over them.
    return applySheetOp(
      follow.reduce((edited, change) => applySheetOp(edited, { op: 'put', ...change }), sheet),
      rest,
    )
  }
  if (op.op === 'addTab') {
    if (tabs.length >= MAX_TABS) return sheet
    return readSheet({ ...json, tabs: [...json.tabs, emptyTab(freeTabName(op.name, tabs))] })
  }
  if (op.op === 'removeTab') {
    const empty = tabs.find(
      ({ name, cells, outsideGrid }) => name === op.name && cells.size + outsideGrid.size === 0,
    )
    if (!empty || tabs.length === 1) return sheet
    return readSheet({ ...json, tabs: json.tabs.filter((one) => one !== empty.json) })
  }
  const tab = tabs.find(({ name }) => name === op.tab)
  if (!tab) return sheet
  if (op.op === 'set') {
    const change = typedChange(op, tab)
    if (!change) return sheet
    const [ref, value] = change
    const cell = parseRef(ref)
    const isPlain = cell && [undefined, 'number'].includes(formatAt(tab, cell).num)
    const num = typeof value === 'string' && isPlain && formatTyped(value)
    if (!num) return withCell(sheet, tab, ref, value)
    // Give the cell the format that was typed, such as ₩. In a cell without it, the amount would stay a text, and sums
    // would leave it out.
    const formatted = applySheetOp(sheet, { op: 'format', tab: op.tab, range: ref, format: { num } })
    return applySheetOp(formatted, { op: 'set', tab: op.tab, ref, value })
  }
  if (op.op === 'put') {
    const isUnchanged = ([ref, , from]: CellChange) => from === undefined || from === valueIn(tab, ref)
    const edited = withCells(sheet, tab, op.cells.filter(isUnchanged))
    return op.formats ? applySheetOp(edited, { op: 'formats', tab: op.tab, ...op.formats }) : edited
  }
  const changed = changedFields(sheet, tab, op)
  return changed ? readSheet(withTab(json, tab, { ...tab.json, ...changed })) : sheet
}

/**
 * The cell and the value for a typed text, even if others have added or removed rows or columns. Undefined if its place
 * can no longer be determined.
 */
const typedChange = (
  { ref, value, seen }: SheetOp & { op: 'set' },
  tab: TabRecord,
): [ref: string, value: StoredValue] | undefined => {
  const cell = parseRef(ref)
  const asTyped = parseTyped(value, cell && formatAt(tab, cell).num)
  // The text may already be in the file: saved, while the answer to the save was lost.
  const isThere = seen && valueIn(seen, ref) === null && valueIn(tab, ref) === asTyped
  if (!cell || !seen || seen.cells === tab.cells || isThere) return [ref, asTyped]
  const place = typedCell(seen, tab, cell)
  if (!place) return undefined
  // Where a referenced row or column is now; `place` has the answer for the cell's own ones. If it was removed the
  // result is -1, which makes the reference an error.
  const lineOf = (axis: 'row' | 'col') => (at: number) =>
    at === cell[axis] ? place[axis] : (movedLine(seen, tab, axis, at) ?? -1)
  return [
    refName(place),
    isFormula(asTyped)
      ? `=${formulaAfterMoves(asTyped.slice(1), { colOf: lineOf('col'), rowOf: lineOf('row') })}`
      : parseTyped(value, formatAt(tab, place).num),
  ]
}

const withTab = (json: SheetJson, tab: TabRecord, edited: Fields): SheetJson => ({
  ...json,
  tabs: json.tabs.map((one) => (one === tab.json ? edited : one)),
})

/** Updates a single cell without parsing the whole file again, since the person waits after each entry. */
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

const valueIn = ({ cells, outsideGrid }: TabRecord, ref: string): StoredValue =>
  (cells.get(ref) ?? outsideGrid.get(ref))?.value ?? null

const withCells = (sheet: SheetFile, tab: TabRecord, changes: CellChange[]): SheetFile => {
  const [first] = changes
  if (!first) return sheet
  if (changes.length === 1) return withCell(sheet, tab, first[0], first[1])
  const values = new Map(changes.map(([ref, value]) => [ref, value]))
  const before = fields(tab.json.cells)
  const cells: Fields = Object.create(null) // a file may have the key "__proto__"
  for (const key of Object.keys(before)) {
    const cell = parseRef(key)
    const name = cell && refName(cell)
    if (name === undefined || !values.has(name)) cells[key] = before[key]
    else cells[name] = null // preserves the order of the file
  }
  for (const [name, value] of values) {
    if (value === null) delete cells[name]
    else cells[name] = value
  }
  return readSheet(withTab(sheet.json, tab, { ...tab.json, cells }))
}

/** The operation that undoes an edit of `before` and preserves later changes of others. */
export const inverseOf = (before: SheetFile, after: SheetFile, op: SheetOp): SheetOp | undefined => {
  if (after === before) return undefined
  if (op.op === 'removeTab') return { op: 'addTab', name: op.name }
  if (op.op === 'addTab') return { op: 'removeTab', name: after.tabs.at(-1)?.name ?? '' }
  const tabIn = ({ tabs }: SheetFile) => tabs.find(({ name }) => name === op.tab)
  const [tab, edited] = [tabIn(before), tabIn(after)]
  if (!tab || !edited) return undefined
  const formats = { from: edited.json.format, to: tab.json.format }
  if (op.op === 'set' || op.op === 'put') {
    const refs = op.op === 'put' ? op.cells.map(([ref]) => ref) : [typedChange(op, tab)?.[0] ?? op.ref]
    const cells = refs.map((ref): CellChange => [ref, valueIn(tab, ref), valueIn(edited, ref)])
    const follow =
      op.op === 'put' &&
      op.follow?.flatMap((change) => {
        const back = inverseOf(before, after, { op: 'put', ...change })
        return back?.op === 'put' ? [back] : []
      })
    return {
      ...{ op: 'put', tab: op.tab, cells },
      ...(formats.from !== formats.to && { formats }),
      ...(follow && { follow }),
    }
  }
  if (op.op !== 'format' && op.op !== 'formats') return undefined
  return { op: 'formats', tab: op.tab, ...formats }
}

const changedFields = (
  sheet: SheetFile,
  tab: TabRecord,
  op: Exclude<SheetOp, { op: 'addTab' | 'removeTab' | 'set' | 'put' }>,
): Fields | undefined => {
  switch (op.op) {
    case 'format': {
      const area = rangeCells(op.range)
      return area && { format: withFormat(tab, op.range.toUpperCase(), area, op.format) }
    }
    case 'formats':
      return JSON.stringify(tab.json.format) === JSON.stringify(op.from) ? { format: op.to } : undefined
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

/**
 * Sets an entry at the place of its first spelling (such as "$A$1"), else at the end. Removes the other spellings. Null
 * removes the entry.
 */
const withEntry = (json: unknown, key: string, value: unknown, spellings: RegExp): Fields => {
  const before = fields(json)
  const after: Fields = Object.create(null) // a file may have the key "__proto__"
  for (const other of Object.keys(before)) after[spellings.test(other) ? key : other] = before[other]
  if (value === null) delete after[key]
  else after[key] = value
  return after
}
