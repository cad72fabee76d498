import { colIndex, colName } from './refs'
import { tokenize } from './tokenize'

const CORNER = /(\$?)([a-z]+)(\$?)(\d+)/gi

/** A formula as it reads in a cell that lies elsewhere: its references move along, except for what a "$" holds. */
export const formulaAt = (formula: string, right: number, down: number): string => {
  const movedCorner = (_: string, colMark: string, letters: string, rowMark: string, digits: string) => {
    const col = colIndex(letters) + (colMark ? 0 : right)
    const row = Number(digits) - 1 + (rowMark ? 0 : down)
    if (col < 0 || row < 0) return 'A0' // a reference to nowhere
    return colMark + colName(col) + rowMark + (row + 1)
  }
  let moved = ''
  let end = 0
  for (const { kind, source, start } of tokenize(formula) ?? []) {
    if (kind !== 'ref') continue
    const corners = start + source.lastIndexOf('!') + 1
    moved += formula.slice(end, corners)
    end = start + source.length
    moved += formula.slice(corners, end).replace(CORNER, movedCorner)
  }
  return moved + formula.slice(end)
}
