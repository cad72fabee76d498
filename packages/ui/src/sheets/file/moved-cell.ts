// Finds a line (a row or column) again after somebody else has changed its tab. The first rule that gives a place wins:
// 1. Names: texts that occur only once in the tab, such as headings. The line is where most of its names are now.
// 2. Crossing lines: if any row has the same values as before, all columns up to its end have stayed where they were.
//    The same applies to the rows if a column has the same values.
// 3. Equal lines: the line has the same values as before. Lines with equal values keep their order, if there are as many
//    as before.
// 4. Neighbours: the lines on both sides have moved equally far.
import { type Cell, refName } from '../formula/refs'
import { isFormula } from './cell-text'
import type { StoredValue, TabRecord } from './sheet-file'

type Axis = 'row' | 'col'
type Cells = TabRecord['cells']

const AXES = ['row', 'col'] as const
const ACROSS = { row: 'col', col: 'row' } as const

/** The rows or the columns of a tab. */
interface Lines {
  /** The values of each filled line, without formulas, which change when their line moves. */
  texts: ReadonlyMap<number, string>
  /** The lines that hold each text. */
  linesByText: ReadonlyMap<string, number[]>
  /** The number of cells up to each line's last value. */
  ends: ReadonlyMap<number, number>
}

/** Caches the result for each state of a tab: reading a long table takes a while, and each reference of a formula asks. */
const cached = <Result>(read: (cells: Cells) => Result) => {
  const known = new WeakMap<Cells, Result>()
  return (cells: Cells): Result => {
    const result = known.get(cells) ?? read(cells)
    known.set(cells, result)
    return result
  }
}

const readLines =
  (axis: Axis) =>
  (cells: Cells): Lines => {
    const values = new Map<number, StoredValue[]>()
    for (const cell of cells.values()) {
      const { value } = cell
      if (value === null || value === '') continue
      const line = values.get(cell[axis]) ?? []
      if (!isFormula(value)) line[cell[ACROSS[axis]]] = value
      values.set(cell[axis], line)
    }
    const texts = new Map<number, string>()
    const linesByText = new Map<string, number[]>()
    const ends = new Map<number, number>()
    for (const [at, line] of [...values].sort(([a], [b]) => a - b)) {
      const text = line.length > 0 ? JSON.stringify(line) : ''
      texts.set(at, text)
      ends.set(at, line.length)
      const lines = linesByText.get(text)
      if (lines) lines.push(at)
      else if (text) linesByText.set(text, [at])
    }
    return { texts, linesByText, ends }
  }

const linesOf = { row: cached(readLines('row')), col: cached(readLines('col')) }

/** The cell of each text that occurs only once in the tab; undefined for the other texts. */
const cellsByText = cached((cells) => {
  const names = new Map<string, Cell | undefined>()
  for (const cell of cells.values())
    if (typeof cell.value === 'string' && !isFormula(cell.value))
      names.set(cell.value, names.has(cell.value) ? undefined : cell)
  return names
})

/** Rule 1 above: maps each row or column to the place where most of its unique texts are now. */
const linesByName = (before: Cells, now: Cells, axis: Axis): ReadonlyMap<number, number> => {
  const counts = new Map<number, Map<number, number>>()
  for (const [name, cell] of cellsByText(before)) {
    const place = cellsByText(now).get(name)?.[axis]
    if (!cell || place === undefined) continue
    const line = counts.get(cell[axis]) ?? new Map<number, number>()
    counts.set(cell[axis], line.set(place, (line.get(place) ?? 0) + 1))
  }
  const found = new Map<number, number>()
  for (const [at, places] of counts) {
    const most = Math.max(...places.values())
    const [place, other] = [...places.keys()].filter((one) => places.get(one) === most)
    if (place !== undefined && other === undefined) found.set(at, place)
  }
  return found
}

/** Applies rules 1 to 3 above: maps each line that they find again to its place now. */
const findLines = (before: Cells, now: Cells, axis: Axis): ReadonlyMap<number, number> => {
  const across = linesOf[ACROSS[axis]]
  const [old, current] = [linesOf[axis](before), linesOf[axis](now)]
  const byName = linesByName(before, now, axis)
  let unmovedCount = 0 // by rule 2, this many lines from the start have stayed where they were
  for (const [at, text] of across(before).texts)
    if (across(now).linesByText.has(text))
      unmovedCount = Math.max(unmovedCount, across(before).ends.get(at) ?? 0)
  const found = new Map<number, number>()
  for (const [at, text] of old.texts) {
    const [from = [], to = []] = [old.linesByText.get(text), current.linesByText.get(text)]
    const equal = from.length === to.length ? to[from.indexOf(at)] : undefined
    const place = byName.get(at) ?? (at < unmovedCount ? at : equal)
    if (place !== undefined) found.set(at, place)
  }
  return found
}

const foundLines = {
  row: cached((before) => cached((now) => findLines(before, now, 'row'))),
  col: cached((before) => cached((now) => findLines(before, now, 'col'))),
}

const isFilled = ({ cells }: TabRecord, axis: Axis, line: number) => linesOf[axis](cells).texts.has(line)

const endOf = ({ cells }: TabRecord, axis: Axis) => [...linesOf[axis](cells).texts.keys()].at(-1) ?? 0

/**
 * The new place of a row or column after somebody else has changed the tab. Undefined if none of the rules at the top
 * of this file finds it.
 */
export const movedLine = (
  before: TabRecord,
  now: TabRecord,
  axis: Axis,
  line: number,
): number | undefined => {
  if (before.cells === now.cells) return line
  const found = foundLines[axis](before.cells)(now.cells)
  const place = found.get(line)
  if (place !== undefined) return place
  // Rule 4 at the top of this file. The lines before this one may have been sorted, so compare the last place that any
  // of them had with the last that any has now.
  const above = [...found].filter(([at]) => at < line)
  const movedAbove = Math.max(0, ...above.map(([, place]) => place)) - (above.at(-1)?.[0] ?? 0)
  const [next, nextNow] = [...found].find(([at]) => at > line) ?? [endOf(before, axis), endOf(now, axis)]
  return movedAbove === nextNow - next || !isFilled(before, axis, line) ? line + movedAbove : undefined
}

/** Where the selected cell is now. If its row or column cannot be found again, the old position stays. */
export const movedCell = (before: TabRecord, now: TabRecord, { col, row }: Cell): Cell => ({
  col: movedLine(before, now, 'col', col) ?? col,
  row: movedLine(before, now, 'row', row) ?? row,
})

/** Whether this is still the cell's row or column, and not another one in its place. One unchanged value proves it. */
const isSameLine = (before: TabRecord, now: TabRecord, axis: Axis, cell: Cell, moved: Cell): boolean => {
  const across = ACROSS[axis]
  let isOther = false
  for (const old of before.cells.values()) {
    const place = old[axis] === cell[axis] ? movedLine(before, now, across, old[across]) : undefined
    if (place === undefined) continue
    const value = now.cells.get(refName({ ...moved, [across]: place }))?.value ?? null
    if (!isFormula(old.value)) {
      if (value === old.value) return true
      // A new value in the selected cell itself does not make this another line.
      isOther ||= old[across] !== cell[across]
    } else if (axis === 'col' && isFormula(value)) return true // every row of a table has formulas
  }
  return !isOther
}

/**
 * Where a text belongs that was typed into a cell; undefined if that row or column is gone. A text in a blank row or
 * column goes on to the next blank one if somebody else has filled it meanwhile.
 */
export const typedCell = (before: TabRecord, now: TabRecord, cell: Cell): Cell | undefined => {
  const [col, row] = [movedLine(before, now, 'col', cell.col), movedLine(before, now, 'row', cell.row)]
  if (col === undefined || row === undefined) return undefined
  const moved = { col, row }
  if (before.cells === now.cells || !now.cells.has(refName(moved))) return moved
  const blankAxis = AXES.find((axis) => !isFilled(before, axis, cell[axis]))
  if (blankAxis) while (isFilled(now, blankAxis, moved[blankAxis])) moved[blankAxis]++
  const isSame = AXES.every((axis) => isSameLine(before, now, axis, cell, moved))
  return blankAxis || isSame ? moved : undefined
}
