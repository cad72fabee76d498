import { type Area, colIndex, colName, inRange } from './refs'
import { type Reference, tokenize } from './tokenize'

const CORNER = /(\$?)([a-z]+)(\$?)(\d+)/gi

/** Where a column or row that a formula names is now. `isFixed` tells of a "$" before it. */
type Place = (at: number, isFixed: boolean) => number

interface Places {
  colOf: Place
  rowOf: Place
  /** The one that the reference has to name from now on. */
  tab?: string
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
  /** The cells in between are blank. */
  hasRoom?: boolean
  /** The names of their tab and of the one into which they were pasted, when that is another. */
  tabs?: { from: string; to: string }
}

/**
 * A formula as it reads after cells of a `tab` have moved, with the formula itself or without. Its references to them
 * follow. Those of a formula in another tab name theirs.
 */
export const formulaAfterCut = (
  formula: string,
  move: Move,
  isMoved: boolean,
  tab?: string,
  isInOther = false,
): string =>
  withPlaces(formula, ({ tab: named, area }) => {
    const { cut, right, down, tabs } = move
    const isTheirs = named === undefined ? !isInOther : named.toLowerCase() === tab?.toLowerCase()
    if (!isTheirs || !area) return undefined
    const pasted = {
      left: cut.left + right,
      top: cut.top + down,
      right: cut.right + right,
      bottom: cut.bottom + down,
    }
    // In a running balance, the row that was pasted over gives way to the one before it.
    const isReplaced = isMoved && !tabs && isWithin(pasted, area)
    if (isWithin(cut, area) || isReplaced)
      return { colOf: (col) => col + right, rowOf: (row) => row + down, tab: isMoved ? undefined : tabs?.to }
    if (tabs) return isMoved ? { colOf: (col) => col, rowOf: (row) => row, tab: tabs.from } : undefined
    const rows = { first: area.top, last: area.bottom, cutFirst: cut.top, cutLast: cut.bottom, by: down }
    const cols = { first: area.left, last: area.right, cutFirst: cut.left, cutLast: cut.right, by: right }
    const isCutAcross = ({ first, last, cutFirst, cutLast }: Line) => cutFirst <= first && last <= cutLast
    const hasRoom = isMoved && move.hasRoom === true
    if (right === 0 && isCutAcross(cols))
      return { colOf: (col) => col, rowOf: edgeAfter(rows, isMoved, hasRoom) }
    if (down === 0 && isCutAcross(rows))
      return { colOf: edgeAfter(cols, isMoved, hasRoom), rowOf: (row) => row }
    return undefined
  })

/** The rows of a range and the rows that were cut, or the columns of both. */
interface Line {
  first: number
  last: number
  cutFirst: number
  cutLast: number
  /** So far the cut ones have moved. */
  by: number
}

/**
 * Where the edges of a range are after one of them was cut, as by someone who puts a row in or closes a gap by moving the
 * rows below. With room, a total has moved away from its list, which is for more of the list, or back to it.
 */
const edgeAfter = (
  { first, last, cutFirst, cutLast, by }: Line,
  isMoved: boolean,
  hasRoom: boolean,
): Place => {
  const isCut = (at: number) => at >= cutFirst && at <= cutLast
  const isBeyond = cutFirst < first || cutLast > last
  const grows = isCut(by > 0 ? last : first)
  // Other formulas go on counting with the same cells when the last one is taken out of their list.
  const follows = isMoved || isBeyond || (grows && Math.abs(by) <= cutLast - cutFirst + 1)
  const isTotal = hasRoom && first < last && last + 1 === cutFirst && first <= last + by
  return (at) => ((follows && isCut(at)) || (isTotal && at === last) ? at + by : at)
}

/** Whether a formula means the same beside a copy of these cells: in another tab of the same file, or in any file. */
export const countsWithin = (formula: string, copied: Area, isSameFile: boolean): boolean =>
  (tokenize(formula) ?? []).every(
    (token) =>
      token.kind !== 'ref' || (token.tab ? isSameFile : !!token.area && isWithin(copied, token.area)),
  )

/** A formula as it reads after the rows and columns of its tab have moved. */
export const formulaWithLines = (formula: string, places: Places): string =>
  withPlaces(formula, ({ tab }) => (tab ? undefined : places))

const withPlaces = (formula: string, placesOf: (reference: Reference) => Places | undefined): string => {
  let moved = ''
  let end = 0
  for (const token of tokenize(formula) ?? []) {
    const places = token.kind === 'ref' && placesOf(token)
    if (!places) continue
    const { source, start } = token
    const corners = start + source.lastIndexOf('!') + 1
    moved +=
      places.tab === undefined
        ? formula.slice(end, corners)
        : `${formula.slice(end, start)}'${places.tab.replaceAll("'", "''")}'!`
    end = start + source.length
    moved += formula.slice(corners, end).replace(CORNER, (_, colMark, letters, rowMark, digits) => {
      const col = places.colOf(colIndex(letters), colMark !== '')
      const row = places.rowOf(Number(digits) - 1, rowMark !== '')
      if (col < 0 || row < 0) return 'A0' // a reference to nowhere
      return colMark + (col === colIndex(letters) ? letters : colName(col)) + rowMark + (row + 1)
    })
  }
  return moved + formula.slice(end)
}

const isWithin = (outer: Area, { left, top, right, bottom }: Area): boolean =>
  inRange(outer, { col: left, row: top }) && inRange(outer, { col: right, row: bottom })
