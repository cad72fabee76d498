import { type Area, type Cell, inRange } from '../formula/refs'
import type { CellFormat } from './cell-format'
import type { TabRecord } from './sheet-file'

type Formats = TabRecord['format']

interface Entry {
  /** Its place in the file. */
  at: number
  area: Area
  value: CellFormat
}

interface Index {
  /** Entries that cover few rows, by each of these. */
  rows: Map<number, Entry[]>
  others: Entry[]
}

const FEW_ROWS = 4

/** A sheet that a script made of a workbook has an entry for each of its cells: too many to go through for each cell. */
const indexes = new WeakMap<Formats, Index>()

const indexOf = (formats: Formats): Index => {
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

/** Of the entries that cover the cell, the later ones win. */
export const formatAt = ({ format }: TabRecord, cell: Cell): CellFormat => {
  const { rows, others } = indexOf(format)
  const covering = [...others, ...(rows.get(cell.row) ?? [])].filter(({ area }) => inRange(area, cell))
  covering.sort((a, b) => a.at - b.at)
  const merged: CellFormat = {}
  for (const { value } of covering) Object.assign(merged, value)
  return merged
}
