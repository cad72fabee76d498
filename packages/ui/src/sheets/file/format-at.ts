import { type Area, type Cell, inRange } from '../formula/refs'
import type { CellFormat } from './cell-format'
import type { TabRecord } from './sheet-file'

type Formats = TabRecord['format']

interface Entry {
  /** The entry's place in the file. Later entries override earlier ones. */
  at: number
  area: Area
  value: CellFormat
}

interface Index {
  /** The entries that cover only a few rows, by row. */
  rows: Map<number, Entry[]>
  others: Entry[]
}

const FEW_ROWS = 4

/**
 * Caches the index of each tab's formats. A sheet that was converted from a workbook has one entry for each cell, too
 * many to search for each cell.
 */
const indexes = new WeakMap<Formats, Index>()

const indexFor = (formats: Formats): Index => {
  const known = indexes.get(formats)
  if (known) return known
  const index: Index = { rows: new Map(), others: [] }
  for (const [at, { area, value }] of [...formats.values()].entries()) {
    const entry = { at, area, value }
    if (area.bottom - area.top >= FEW_ROWS) index.others.push(entry)
    else
      for (let row = area.top; row <= area.bottom; row++) {
        const inRow = index.rows.get(row)
        if (inRow) inRow.push(entry)
        else index.rows.set(row, [entry])
      }
  }
  indexes.set(formats, index)
  return index
}

/** If several entries cover the cell, later ones override earlier ones. */
export const formatAt = ({ format }: TabRecord, cell: Cell): CellFormat => {
  const { rows, others } = indexFor(format)
  const covering = [...others, ...(rows.get(cell.row) ?? [])].filter(({ area }) => inRange(area, cell))
  covering.sort((a, b) => a.at - b.at)
  const merged: CellFormat = {}
  for (const { value } of covering) Object.assign(merged, value)
  return merged
}
