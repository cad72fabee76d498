/*
 * Turns formula texts into trees and computes these against cells that the caller supplies. A node
 * gives either a finished value or a task, and tasks yield their inner steps to whoever runs them
 * instead of calling each other, so deep formulas and long chains of cells do not use up the call
 * stack. Errors travel as ordinary values, and each function decides whether to pass them on or
 * catch them. Most functions get computed operands, but a few get the bare trees and choose what
 * to evaluate.
 */
import { FUNCS } from './functions'
import { applyBinary, applyUnary } from './operators'
import { parse, type Tree } from './parse'
import { type Area, isTooLarge } from './refs'
import { isTask, type Step, type Task } from './task'
import { tokenize } from './tokenize'
import { type CellValue, first, isError, isSame, type Operand, toBool, toNum } from './values'

/** The cells of one tab. */
export interface Cells {
  /** A cell's value, or the task that computes it. */
  at(col: number, row: number): Step<Operand>
  /** The number of rows with values. All cells below are blank. */
  rows: number
}

/** Returns the cells of the tab that a formula names; undefined means the formula's own tab. */
export type Lookup = (tab: string | undefined) => Cells

const CACHE_LIMIT = 5000
/**
 * The key is the text alone, so equal formulas in different cells and tabs share one tree. A tree
 * must therefore not be changed after parsing.
 */
const trees = new Map<string, Tree>()

/** Computes a formula. The result is always a single value. Pass the task to `runTask` to get it. */
export function* evaluate(formula: Tree, get: Lookup): Task<Operand> {
  const value = first(yield evalNode(formula, get))
  // Checked only at the end, so that an infinite intermediate result can still be compared:
  // 1E308*10>5 is TRUE, but 1E308*10 alone is #NUM!.
  return typeof value === 'number' && !Number.isFinite(value) ? { error: '#NUM!' } : value
}

/** The tree of a formula, given without its "=". */
export const treeOf = (formula: string): Tree => {
  let tree = trees.get(formula)
  if (!tree) {
    const tokens = tokenize(formula)
    // A text that cannot be read becomes an error literal and is cached too, so it is not parsed
    // again at each use.
    tree = (tokens && parse(tokens)) ?? { kind: 'literal', value: { error: '#ERROR!' } }
    if (trees.size > CACHE_LIMIT) trees.clear()
    trees.set(formula, tree)
  }
  return tree
}

/** A missing argument is a blank. */
const evalNode = (tree: Tree | undefined, get: Lookup): Step<Operand> => {
  if (!tree) return null
  switch (tree.kind) {
    case 'literal':
      return tree.value
    case 'ref': {
      const { tab, area, isRange } = tree
      if (!area || isTooLarge(area)) return { error: '#REF!' }
      return isRange ? range(get(tab), area) : get(tab).at(area.left, area.top)
    }
    case 'unary':
      return unary(tree.op, tree.operand, get)
    case 'binary':
      return binary(tree.op, tree.left, tree.right, get)
    case 'call':
      // The lazy functions come first because `call` would evaluate all arguments, including a
      // branch of IF that is not chosen.
      return LAZY_FUNCS.get(tree.name)?.(tree.args, get) ?? call(tree.name, tree.args, get)
  }
}

function* range(cells: Cells, { left, top, right, bottom }: Area): Task<Operand> {
  const values: CellValue[] = []
  // Row by row from the top left, so that `first` of a range is its top left cell.
  for (let row = top; row <= bottom; row++) {
    for (let col = left; col <= right; col++) {
      const step = cells.at(col, row)
      values.push(first(isTask(step) ? yield step : step))
    }
  }
  return values
}

function* unary(op: string, operand: Tree, get: Lookup): Task<Operand> {
  return applyUnary(op, first(yield evalNode(operand, get)))
}

function* binary(op: string, left: Tree, right: Tree, get: Lookup): Task<Operand> {
  return applyBinary(op, first(yield evalNode(left, get)), first(yield evalNode(right, get)))
}

function* call(name: string, args: Tree[], get: Lookup): Task<Operand> {
  const func = FUNCS.get(name)
  if (!func) return { error: '#NAME?' }
  const operands: Operand[] = []
  // Ranges stay lists here, without `first`, since functions such as SUM need all values.
  for (const arg of args) operands.push(yield evalNode(arg, get))
  return func(operands)
}

function* ifThen([test, whenTrue, whenFalse]: Tree[], get: Lookup): Task<Operand> {
  const holds = toBool(first(yield evalNode(test, get)))
  if (isError(holds)) return holds
  const picked = holds ? whenTrue : whenFalse
  // Without the branch, the condition itself is the result: IF(0,1) is FALSE.
  return picked ? first(yield evalNode(picked, get)) : holds
}

function* ifError([tried, fallback]: Tree[], get: Lookup): Task<Operand> {
  const value = first(yield evalNode(tried, get))
  if (!isError(value)) return value
  return fallback ? first(yield evalNode(fallback, get)) : ''
}

function* vlookup([keyArg, table, columnArg, matchArg]: Tree[], get: Lookup): Task<Operand> {
  if (!columnArg || table?.kind !== 'ref' || !table.isRange) return { error: '#VALUE!' }
  const key = first(yield evalNode(keyArg, get))
  const column = toNum(first(yield evalNode(columnArg, get)))
  if (isError(key)) return key
  if (isError(column)) return column
  const approximate = !matchArg || toBool(first(yield evalNode(matchArg, get))) !== false
  const { area } = table
  // Column 2.5 of A1:B3 gives 0 + 2.5 - 1 = 1.5, beyond the right edge 1, hence #REF!.
  if (!area || !(column >= 1 && area.left + column - 1 <= area.right)) return { error: '#REF!' }

  const cells = get(table.tab)
  const wanted = foldCase(key)
  // `cells.rows` is also the index of the first blank row. Including it lets a blank key find a
  // blank without a walk through a table of 999,999 rows.
  const lastRow = Math.min(area.bottom, Math.max(area.top, cells.rows))
  let found: number | undefined
  for (let row = area.top; row <= lastRow; row++) {
    const step = cells.at(area.left, row)
    const value = foldCase(first(isTask(step) ? yield step : step))
    const isNumeric = typeof value === 'number' && typeof wanted === 'number'
    if (isNumeric ? isSame(value, wanted) : value === wanted) {
      found = row
      break
    }
    // The last number that is not above the key wins: for 4 in 1, 3, 5 it is the row of 3. Texts
    // must match exactly, apart from case.
    if (approximate && isNumeric && value <= wanted) found = row
  }
  return found === undefined ? { error: '#N/A' } : yield cells.at(area.left + Math.trunc(column) - 1, found)
}

const foldCase = (value: CellValue) => (typeof value === 'string' ? value.toLowerCase() : value)

/** Functions that evaluate only the arguments that they need. */
const LAZY_FUNCS = new Map(Object.entries({ IF: ifThen, IFERROR: ifError, VLOOKUP: vlookup }))
