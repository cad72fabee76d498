import { type Area, colIndex, colName, inRange } from './refs'
import { type Reference, tokenize } from './tokenize'

const CORNER = /(\$?)([a-z]+)(\$?)(\d+)/gi

/**
 * A formula as it reads in a cell that lies elsewhere. References of a copied one move along, except for what a "$"
 * holds; of one that was cut, those to the cells that were `cut` with it.
 */
export const formulaAt = (formula: string, right: number, down: number, cut?: Area): string =>
  withCorners(
    formula,
    (reference) => !cut || isWithin(cut, reference),
    (_, colMark, letters, rowMark, digits) => {
      const col = colIndex(letters) + (colMark && !cut ? 0 : right)
      const row = Number(digits) - 1 + (rowMark && !cut ? 0 : down)
      if (col < 0 || row < 0) return 'A0' // a reference to nowhere
      return colMark + colName(col) + rowMark + (row + 1)
    },
  )

/** A formula as it reads after the rows of its tab have moved. */
export const formulaWithRows = (formula: string, rowOf: (row: number) => number): string =>
  withCorners(
    formula,
    ({ tab }) => !tab,
    (_, colMark, letters, rowMark, digits) => colMark + letters + rowMark + (rowOf(Number(digits) - 1) + 1),
  )

type Corner = (whole: string, colMark: string, letters: string, rowMark: string, digits: string) => string

const withCorners = (
  formula: string,
  isMoved: (reference: Reference) => boolean,
  movedCorner: Corner,
): string => {
  let moved = ''
  let end = 0
  for (const token of tokenize(formula) ?? []) {
    if (token.kind !== 'ref' || !isMoved(token)) continue
    const { source, start } = token
    const corners = start + source.lastIndexOf('!') + 1
    moved += formula.slice(end, corners)
    end = start + source.length
    moved += formula.slice(corners, end).replace(CORNER, movedCorner)
  }
  return moved + formula.slice(end)
}

const isWithin = (cut: Area, { tab, area }: Reference): boolean =>
  !tab &&
  !!area &&
  inRange(cut, { col: area.left, row: area.top }) &&
  inRange(cut, { col: area.right, row: area.bottom })
