// Finds a row or column (a line) again after somebody else has changed its tab. The first rule that knows its place tells:
// 1. Names: most texts that stand nowhere else in the tab, such as headings, have gone from this line to the same other one.
// 2. Crossing lines: a removed row changes every column, but a row that reads as before proves that the columns which it
//    reaches are where they were. The same goes for columns and their rows.
// 3. Equal lines: the line reads as before. Several that read alike keep their order, if there are as many as before.
// 4. Neighbours: the lines on both sides have moved equally far.
import { type Cell, refName } from '../formula/refs'
import { isFormula } from './cell-text'
import type { StoredValue, TabRecord } from './sheet-file'

type Axis = 'row' | 'col'
type Cells = TabRecord['cells']

const AXES = ['row', 'col'] as const

/** The rows or the columns of a tab. */
interface Lines {
  /** What tells each filled line from the others. Formulas do not: they change as their line moves. */
  texts: ReadonlyMap<number, string>
  /** The lines that hold each text. */
  places: ReadonlyMap<string, number[]>
  /** How far each line's texts reach. */
  ends: ReadonlyMap<number, number>
}

/** Reading all cells of a long table takes a while, and a formula asks for each line that it counts with. */
const once = <Result>(read: (cells: Cells) => Result) => {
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
    const across = axis === 'row' ? 'col' : 'row'
    const values = new Map<number, StoredValue[]>()
    for (const cell of cells.values()) {
      const { value } = cell
      if (value === null || value === '') continue
      const line = values.get(cell[axis]) ?? []
      if (!isFormula(value)) line[cell[across]] = value
      values.set(cell[axis], line)
    }
    const texts = new Map<number, string>()
    const places = new Map<string, number[]>()
    const ends = new Map<number, number>()
    for (const [at, line] of [...values].sort(([a], [b]) => a - b)) {
      const text = line.length > 0 ? JSON.stringify(line) : ''
      texts.set(at, text)
      ends.set(at, line.length)
      const lines = places.get(text)
      if (lines) lines.push(at)
      else if (text) places.set(text, [at])
    }
    return { texts, places, ends }
  }

const linesOf = { row: once(readLines('row')), col: once(readLines('col')) }

/** Where each text is that stands only once in a tab, as most headings and names do. */
const namesOf = once((cells) => {
  const names = new Map<string, Cell | undefined>()
  for (const cell of cells.values())
    if (typeof cell.value === 'string' && !isFormula(cell.value))
      names.set(cell.value, names.has(cell.value) ? undefined : cell)
  return names
})

/** Rule 1: where most names of each line have gone. */
const linesByName = (before: Cells, now: Cells, axis: Axis): ReadonlyMap<number, number> => {
  const counts = new Map<number, Map<number, number>>()
  for (const [name, cell] of namesOf(before)) {
    const place = namesOf(now).get(name)?.[axis]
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

/** Rules 1 to 3: where the lines are that can be told by what they hold. */
const findLines = (before: Cells, now: Cells, axis: Axis): ReadonlyMap<number, number> => {
  const across = linesOf[axis === 'row' ? 'col' : 'row']
  const [old, current] = [linesOf[axis](before), linesOf[axis](now)]
  const byName = linesByName(before, now, axis)
  let crossed = 0
  for (const [at, text] of across(before).texts)
    if (across(now).places.has(text)) crossed = Math.max(crossed, across(before).ends.get(at) ?? 0)
  const found = new Map<number, number>()
  for (const [at, text] of old.texts) {
    const [from = [], to = []] = [old.places.get(text), current.places.get(text)]
    const equal = from.length === to.length ? to[from.indexOf(at)] : undefined
    const place = byName.get(at) ?? (at < crossed ? at : equal)
    if (place !== undefined) found.set(at, place)
  }
  return found
}

const foundLines = {
  row: once((before) => once((now) => findLines(before, now, 'row'))),
  col: once((before) => once((now) => findLines(before, now, 'col'))),
}

const isFilled = ({ cells }: TabRecord, axis: Axis, line: number) => linesOf[axis](cells).texts.has(line)

const endOf = ({ cells }: TabRecord, axis: Axis) => [...linesOf[axis](cells).texts.keys()].at(-1) ?? 0

/** Where a row or column of the tab is after somebody else has changed the tab. None when that cannot be told. */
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
  // Rule 4. Below a list, a new entry follows the end of the list, since its last line may have been sorted to the top.
  const above = [...found].filter(([at]) => at < line)
  const below = [...found].find(([at]) => at > line) ?? [endOf(before, axis), endOf(now, axis)]
  const by = Math.max(0, ...above.map(([, place]) => place)) - (above.at(-1)?.[0] ?? 0)
  return by === below[1] - below[0] || !isFilled(before, axis, line) ? line + by : undefined
}

/** The cell to which the selection moves. */
export const movedCell = (before: TabRecord, now: TabRecord, { col, row }: Cell): Cell => ({
  col: movedLine(before, now, 'col', col) ?? col,
  row: movedLine(before, now, 'row', row) ?? row,
})

/** Whether a row or column still holds something that it held, and is not another one in its place. */
const isSameLine = (before: TabRecord, now: TabRecord, axis: Axis, cell: Cell, moved: Cell): boolean => {
  const across = axis === 'row' ? 'col' : 'row'
  let isOther = false
  for (const old of before.cells.values()) {
    const place = old[axis] === cell[axis] ? movedLine(before, now, across, old[across]) : undefined
    if (place === undefined) continue
    const value = now.cells.get(refName({ ...moved, [across]: place }))?.value ?? null
    if (!isFormula(old.value)) {
      if (value === old.value) return true
      isOther ||= old[across] !== cell[across]
    } else if (axis === 'col' && isFormula(value)) return true // every row of a table has formulas
  }
  return !isOther
}

/**
 * The cell for what was typed into one. A new row or column does not replace one that somebody else has begun there
 * meanwhile. None when the place cannot be told any more.
 */
export const typedCell = (before: TabRecord, now: TabRecord, cell: Cell): Cell | undefined => {
  const [col, row] = [movedLine(before, now, 'col', cell.col), movedLine(before, now, 'row', cell.row)]
  if (col === undefined || row === undefined) return undefined
  const moved = { col, row }
  if (before.cells === now.cells || !now.cells.has(refName(moved))) return moved
  const newLine = AXES.find((axis) => !isFilled(before, axis, cell[axis]))
  if (newLine) while (isFilled(now, newLine, moved[newLine])) moved[newLine]++
  const isSame = AXES.every((axis) => isSameLine(before, now, axis, cell, moved))
  return newLine || isSame ? moved : undefined
}
