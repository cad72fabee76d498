import { type Cell, refName } from '../formula/refs'
import { isFormula } from './cell-text'
import { MAX_COLS, type StoredValue, type TabRecord } from './sheet-file'

/** What tells a row from the others; undefined for an empty one. Formulas do not: they change as their row moves. */
const rowText = ({ cells }: TabRecord, row: number): string | undefined => {
  let text: string | undefined
  for (let col = 0; col < MAX_COLS; col++) {
    const value: StoredValue = cells.get(refName({ col, row }))?.value ?? ''
    if (value === '') continue
    text ??= ''
    if (!isFormula(value)) text += `${col} ${JSON.stringify(value)}\n`
  }
  return text
}

/** The rows that hold each text. */
const rowsByText = (tab: TabRecord): Map<string, number[]> => {
  const rows = new Map<string, number[]>()
  for (const row of new Set([...tab.cells.values()].map((cell) => cell.row))) {
    const text = rowText(tab, row)
    if (text) rows.set(text, [...(rows.get(text) ?? []), row])
  }
  return rows
}

/** Where a row of the tab is after somebody else has added or removed rows. */
export const movedRow = (before: TabRecord, now: TabRecord, row: number): number => {
  const stayed = (at: number) => rowText(before, at) === rowText(now, at)
  if (before.cells === now.cells || stayed(row) || (stayed(row - 1) && stayed(row + 1))) return row
  const [old, current] = [rowsByText(before), rowsByText(now)]
  // A row that was itself changed has moved like the one above it.
  for (let at = row; at >= 0; at--) {
    const text = rowText(before, at) ?? ''
    const [from = [], to = []] = [old.get(text), current.get(text)]
    const place = to[from.indexOf(at)]
    if (place !== undefined && from.length === to.length) return row + place - at
  }
  return row
}

/** The row for what was typed into a cell. A new entry does not replace one that somebody else has put there meanwhile. */
export const typedRow = (before: TabRecord, now: TabRecord, { col, row }: Cell): number => {
  let moved = movedRow(before, now, row)
  const isTaken = before.cells !== now.cells && now.cells.has(refName({ col, row: moved }))
  if (isTaken && rowText(before, row) === undefined) while (rowText(now, moved) !== undefined) moved++
  return moved
}
