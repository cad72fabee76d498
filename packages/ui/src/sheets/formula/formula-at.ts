import { type Area, colIndex, colName, containsArea, movedArea } from './refs'
import { type Reference, tokenize } from './tokenize'

const CORNER = /(\$?)([a-z]+)(\$?)(\d+)/gi

/** Returns the new number of a column or row that a formula names. `isFixed`: it is written with a "$". */
type Place = (at: number, isFixed: boolean) => number

interface Places {
  colOf: Place
  rowOf: Place
  /** The tab that the reference must name after a paste into another tab. */
  tab?: string
}

const stay: Place = (at) => at

/** A formula as it reads in a copied cell. Its references move along, except for columns and rows with a "$". */
export const formulaForCopy = (formula: string, right: number, down: number): string => {
  const by =
    (shift: number): Place =>
    (at, isFixed) =>
      isFixed ? at : at + shift
  const places = { colOf: by(right), rowOf: by(down) }
  return withPlaces(formula, () => places)
}

/** A paste: the cells that were cut or copied, and by how many columns and rows they moved. */
export interface Move {
  cut: Area
  right: number
  down: number
  /**
   * The cells between the old and the new place are blank. A total that was moved away from its list then includes
   * them.
   */
  hasRoom?: boolean
  /** The names of both tabs, when the cells were pasted into another one. */
  tabs?: { from: string; to: string }
}

/**
 * Rewrites a formula after cells were cut and pasted, so that its references follow them. `isMoved`: the formula itself
 * is in one of these cells. `tab`: the name of their tab. `isInOther`: the formula is in another tab.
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
    // A moved formula may refer to a cell that the paste replaces. In a running balance (C3 = C2 + B3), row 3 pasted
    // over row 2 must then add to C1.
    const isReplaced = isMoved && !tabs && containsArea(movedArea(cut, right, down), area)
    if (containsArea(cut, area) || isReplaced)
      return { colOf: (col) => col + right, rowOf: (row) => row + down, tab: isMoved ? undefined : tabs?.to }
    if (tabs) return isMoved ? { colOf: stay, rowOf: stay, tab: tabs.from } : undefined
    const { left, top, right: end, bottom } = area
    const hasRoom = isMoved && move.hasRoom === true
    if (right === 0 && cut.left <= left && end <= cut.right)
      return { colOf: stay, rowOf: edgeAfter([top, bottom], [cut.top, cut.bottom], down, isMoved, hasRoom) }
    if (down === 0 && cut.top <= top && bottom <= cut.bottom)
      return { colOf: edgeAfter([left, end], [cut.left, cut.right], right, isMoved, hasRoom), rowOf: stay }
    return undefined
  })

/**
 * The new first and last row of a range after cut rows were pasted `by` rows further down; the same for columns. People
 * insert a row into a list, or close a gap, by moving the rows below it: SUM(B1:B4) then becomes SUM(B1:B5) or
 * SUM(B1:B3).
 */
const edgeAfter = (
  [first, last]: [number, number],
  [cutFirst, cutLast]: [number, number],
  by: number,
  isMoved: boolean,
  hasRoom: boolean,
): Place => {
  const isCut = (at: number) => at >= cutFirst && at <= cutLast
  const cutsBeyond = cutFirst < first || cutLast > last
  const makesRoom = isCut(by > 0 ? last : first) && Math.abs(by) <= cutLast - cutFirst + 1
  // The ends of a range move with their cells. Exception: when an entry is moved out of a list, a formula that stays in
  // place keeps its range.
  const follows = isMoved || cutsBeyond || makesRoom
  // A total right below its list was moved down to make room for more entries, or back up. The range that it sums grows
  // or shrinks by the same distance.
  const isTotal = hasRoom && first < last && last + 1 === cutFirst && first <= last + by
  return (at) => ((follows && isCut(at)) || (isTotal && at === last) ? at + by : at)
}

/**
 * Whether a formula gives the same result when it is copied together with these cells to another tab, in the same file
 * or in another one.
 */
export const canBeCopiedWith = (formula: string, copied: Area, isSameFile: boolean): boolean =>
  (tokenize(formula) ?? []).every(
    (token) =>
      token.kind !== 'ref' || (token.tab ? isSameFile : !!token.area && containsArea(copied, token.area)),
  )

/** A typed formula after somebody else has moved rows or columns of its tab. References to other tabs stay. */
export const formulaAfterMoves = (formula: string, places: Places): string =>
  withPlaces(formula, ({ tab }) => (tab ? undefined : places))

/** Rewrites each reference for which `placesOf` returns new places. */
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
