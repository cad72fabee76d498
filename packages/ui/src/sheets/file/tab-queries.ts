import { clamp, isRecord } from '@pelmoria/contract'
import { dayNumber, to15Digits } from '../formula/numbers-in-texts'
import { type Cell, inRange, refName } from '../formula/refs'
import { display } from './cell-format'
import { inOneLine } from './cell-text'
import { formatAt } from './format-at'
import { MAX_COLS, MAX_ROWS, MAX_TABS, type SheetFile, type TabRecord } from './sheet-file'

export interface GridSize {
  cols: number
  rows: number
}

export const optionsAt = (tab: TabRecord, cell: Cell): string[] | undefined =>
  [...tab.options.values()].findLast(({ area }) => inRange(area, cell))?.value

/** A cell's value as text for editing. A date is shown as a date and not as 46380, which nobody could edit. */
export const storedText = (tab: TabRecord, cell: Cell): string => {
  const value = tab.cells.get(refName(cell))?.value ?? ''
  if (typeof value !== 'number') return inOneLine(String(value))
  const { num } = formatAt(tab, cell)
  if (num === 'percent') return `${to15Digits(value * 100)}%`
  const date = num === 'date' && display(value, { num })
  return date && dayNumber(date) === value ? date : String(value)
}

/** The smallest area that contains all stored cells. */
export const usedGrid = (tab: TabRecord): GridSize => {
  const size = { cols: 0, rows: 0 }
  for (const { col, row } of tab.cells.values()) {
    size.cols = Math.max(size.cols, col + 1)
    size.rows = Math.max(size.rows, row + 1)
  }
  return size
}

/**
 * The area that is shown: one spare column and five spare rows after the last cell, but at least 8 columns and 30 rows.
 */
export const gridSize = (tab: TabRecord): GridSize => {
  const { cols, rows } = usedGrid(tab)
  return { cols: clamp(cols + 1, 8, MAX_COLS), rows: clamp(rows + 5, 30, MAX_ROWS) }
}

/** Whether the file exceeds the limits, so that a part of it is neither shown nor computed. */
export const exceedsLimits = ({ tabs, json }: SheetFile): boolean =>
  tabs.some(({ outsideGrid }) => outsideGrid.size > 0) || json.tabs.filter(isRecord).length > MAX_TABS

/** Finds a renamed tab by its position: the tab that is there now, if its name is new and the old name is gone. */
export const renamedTab = (before: TabRecord[], now: TabRecord[], tab: TabRecord): TabRecord | undefined => {
  const there = now[before.indexOf(tab)]
  const isNew = before.every(({ name }) => name !== there?.name)
  return isNew && now.every(({ name }) => name !== tab.name) ? there : undefined
}

export const cellKey = (tab: string, ref: string): string => `${tab}!${ref}`

/** The `cellKey` of each cell whose stored value differs. */
export const sheetChanges = (before: SheetFile | undefined, next: SheetFile): Set<string> => {
  const changed = new Set<string>()
  if (!before) return changed
  for (const { name, cells } of next.tabs) {
    const earlier = before.tabs.find((tab) => tab.name === name)?.cells
    for (const [ref, { value }] of cells)
      if (earlier?.get(ref)?.value !== value) changed.add(cellKey(name, ref))
    for (const ref of earlier?.keys() ?? []) if (!cells.has(ref)) changed.add(cellKey(name, ref))
  }
  return changed
}
