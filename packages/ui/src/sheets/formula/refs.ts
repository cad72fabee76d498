/** Zero-based column and row. */
export interface Cell {
  col: number
  row: number
}

/** A rectangle of cells. All its edges are inclusive. */
export interface Area {
  left: number
  top: number
  right: number
  bottom: number
}

const MAX_RANGE_CELLS = 100_000
const CELL_NAME = /^\$?([a-z]{1,3})\$?([1-9]\d{0,5})$/i

export const colIndex = (letters: string): number => {
  let col = 0
  // The low five bits of a letter are its place in the alphabet, in either case.
  for (let at = 0; at < letters.length; at++) col = col * 26 + (letters.charCodeAt(at) & 31)
  return col - 1
}

export const colName = (col: number): string =>
  (col < 26 ? '' : colName(Math.floor(col / 26) - 1)) + String.fromCharCode(65 + (col % 26))

export const parseRef = (name: string): Cell | undefined => {
  const [, letters, digits] = CELL_NAME.exec(name) ?? []
  return letters ? { col: colIndex(letters), row: Number(digits) - 1 } : undefined
}

export const refName = ({ col, row }: Cell): string => colName(col) + (row + 1)

export const areaBetween = (one: Cell, other: Cell): Area => ({
  left: Math.min(one.col, other.col),
  top: Math.min(one.row, other.row),
  right: Math.max(one.col, other.col),
  bottom: Math.max(one.row, other.row),
})

export const rangeName = ({ left, top, right, bottom }: Area): string =>
  `${refName({ col: left, row: top })}:${refName({ col: right, row: bottom })}`

export const isTooLarge = ({ left, top, right, bottom }: Area): boolean =>
  (right - left + 1) * (bottom - top + 1) > MAX_RANGE_CELLS

/**
 * The cells of a format's or choice list's range, "A1:B3" or "A1". Undefined if a corner is no cell name or the range is
 * too large.
 */
export const rangeCells = (range: string): Area | undefined => {
  const [first = '', second = first] = range.split(':')
  const from = parseRef(first)
  const to = parseRef(second)
  const area = from && to && areaBetween(from, to)
  return area && !isTooLarge(area) ? area : undefined
}

export const cellsOf = ({ left, top, right, bottom }: Area): Cell[] => {
  const cells: Cell[] = []
  for (let row = top; row <= bottom; row++) for (let col = left; col <= right; col++) cells.push({ col, row })
  return cells
}

export const containsArea = (outer: Area, { left, top, right, bottom }: Area): boolean =>
  inRange(outer, { col: left, row: top }) && inRange(outer, { col: right, row: bottom })

export const movedArea = ({ left, top, right, bottom }: Area, byCols: number, byRows: number): Area => ({
  left: left + byCols,
  top: top + byRows,
  right: right + byCols,
  bottom: bottom + byRows,
})

export const inRange = ({ left, top, right, bottom }: Area, { col, row }: Cell): boolean =>
  col >= left && col <= right && row >= top && row <= bottom
