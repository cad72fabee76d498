import { type Area, colIndex, colName, inRange } from './refs'
import { type Reference, tokenize } from './tokenize'

const CORNER = /(\$?)([a-z]+)(\$?)(\d+)/gi

/** Where a column or row that a formula names is now. `isFixed` tells of a "$" before it. */
type Place = (at: number, isFixed: boolean) => number

interface Places {
  colOf: Place
  rowOf: Place
}

/** A copied formula as it reads in a cell that lies elsewhere. Its references move along, except for what a "$" holds. */
export const formulaAt = (formula: string, right: number, down: number): string => {
  const by =
    (shift: number): Place =>
    (at, isFixed) =>
      isFixed ? at : at + shift
  const places = { colOf: by(right), rowOf: by(down) }
  return withPlaces(formula, () => places)
}

/** Cells that were cut, and how far from there they were pasted. */
export interface Move {
  cut: Area
  right: number
  down: number
}

/**
 * A formula as it reads after cells have moved, with the formula itself or without. Its references to them follow. Who
 * moves the end of a list down to put a row in, or up to close a gap, moves only one edge of a summed range. The `tab` of
 * the cells is given for a formula that lies in another.
 */
export const formulaAfterCut = (
  formula: string,
  { cut, right, down }: Move,
  isMoved: boolean,
  tab?: string,
): string =>
  withPlaces(formula, ({ tab: named, area }) => {
    if (named?.toLowerCase() !== tab?.toLowerCase() || !area) return undefined
    const isCut = (part?: Partial<Area>) => isWithin(cut, { ...area, ...part })
    const colOf = (col: number) => (isCut({ left: col, right: col }) ? col + right : col)
    const rowOf = (row: number) => (isCut({ top: row, bottom: row }) ? row + down : row)
    if (isCut()) return { colOf, rowOf }
    if (right !== 0 && down !== 0) return undefined
    // What stood beyond the range, such as its total, takes the place of the cells or makes room for them.
    const isBeyond = down
      ? cut.top < area.top || cut.bottom > area.bottom
      : cut.left < area.left || cut.right > area.right
    // Otherwise the range only grows, and not after what is taken out of a list.
    const isNear = Math.abs(right) <= cut.right - cut.left + 1 && Math.abs(down) <= cut.bottom - cut.top + 1
    const now = {
      left: colOf(area.left),
      top: rowOf(area.top),
      right: colOf(area.right),
      bottom: rowOf(area.bottom),
    }
    return isMoved || isBeyond || (isNear && isWithin(now, area)) ? { colOf, rowOf } : undefined
  })

/** Whether a formula means the same beside a copy of these cells: in another tab of the same file, or in any file. */
export const countsWithin = (formula: string, copied: Area, isSameFile: boolean): boolean =>
  (tokenize(formula) ?? []).every(
    (token) =>
      token.kind !== 'ref' || (token.tab ? isSameFile : !!token.area && isWithin(copied, token.area)),
  )

/** A formula as it reads after the rows of its tab have moved. */
export const formulaWithRows = (formula: string, rowOf: (row: number) => number): string =>
  withPlaces(formula, ({ tab }) => (tab ? undefined : { colOf: (col) => col, rowOf }))

const withPlaces = (formula: string, placesOf: (reference: Reference) => Places | undefined): string => {
  let moved = ''
  let end = 0
  for (const token of tokenize(formula) ?? []) {
    const places = token.kind === 'ref' && placesOf(token)
    if (!places) continue
    const { source, start } = token
    const corners = start + source.lastIndexOf('!') + 1
    moved += formula.slice(end, corners)
    end = start + source.length
    moved += formula.slice(corners, end).replace(CORNER, (_, colMark, letters, rowMark, digits) => {
      const col = places.colOf(colIndex(letters), colMark !== '')
      const row = places.rowOf(Number(digits) - 1, rowMark !== '')
      if (col < 0 || row < 0) return 'A0' // a reference to nowhere
      return colMark + colName(col) + rowMark + (row + 1)
    })
  }
  return moved + formula.slice(end)
}

const isWithin = (outer: Area, { left, top, right, bottom }: Area): boolean =>
  inRange(outer, { col: left, row: top }) && inRange(outer, { col: right, row: bottom })
