import { type Cells, evaluate, treeOf } from '../formula/evaluate'
import { plainNumber } from '../formula/numbers-in-texts'
import type { Tree } from '../formula/parse'
import { inRange, refName } from '../formula/refs'
import { runTask, type Step, type Task } from '../formula/task'
import { type CellValue, first, type Operand } from '../formula/values'
import { isFormula } from './cell-text'
import { formatAt } from './format-at'
import { MAX_COLS, MAX_ROWS, type SheetFile, type StoredCell, type TabRecord } from './sheet-file'
import { usedGrid } from './tab-queries'

/** A cell's computed value; blank for a cell that is not stored. */
export type TabValues = (col: number, row: number) => CellValue

interface TabCells extends Cells {
  outsideGrid: TabRecord['outsideGrid']
}

const NO_TAB: TabCells = { at: () => ({ error: '#REF!' }), rows: 0, outsideGrid: new Map() }
const CYCLE: CellValue = { error: '#CYCLE!' }
const OUTSIDE: CellValue = { error: '#REF!' }

/**
 * Parsed formulas by cell. An edit keeps the objects of all other cells, so it parses only one formula, even in a sheet
 * with more formulas than the text cache holds.
 */
const cellTrees = new WeakMap<StoredCell, Tree>()

/**
 * The values of every tab, by its exact name. In a circular reference, the first cell in the order of the file is
 * computed first.
 */
export const computeSheet = ({ tabs }: SheetFile): Map<string, TabValues> => {
  const byName = new Map<string, TabCells>()
  const memos = tabs.map((tab) => {
    const memo = new TabMemo(tab, (name) => byName.get(name.toLowerCase()) ?? NO_TAB)
    byName.set(tab.name.toLowerCase(), memo)
    return { tab, memo }
  })
  const values = new Map<string, TabValues>()
  for (const { tab, memo } of memos) {
    for (const { col, row } of tab.cells.values()) runTask(memo.at(col, row))
    values.set(tab.name, (col, row) => {
      const value = first(runTask(memo.at(col, row)))
      const cell = typeof value === 'number' ? tab.cells.get(refName({ col, row })) : undefined
      return (cell && textFormatValue(tab, cell)) ?? value
    })
  }
  return values
}

/**
 * The text of a cell in the text format, such as the item number 1.10. Formulas read it as a number, but it is
 * displayed as text.
 */
export const textFormatValue = (tab: TabRecord, cell: StoredCell): string | undefined =>
  typeof cell.value === 'string' && !isFormula(cell.value) && formatAt(tab, cell).num === 'text'
    ? cell.value
    : undefined

/**
 * Whether a formula refers to cells of the file that are outside the grid. They are not computed, so its result would
 * be wrong.
 */
const readsOutsideGrid = (formula: Tree, tabNamed: (name?: string) => TabCells): boolean => {
  const trees = [formula]
  for (let tree = trees.pop(); tree; tree = trees.pop()) {
    if (tree.kind === 'unary') trees.push(tree.operand)
    else if (tree.kind === 'binary') trees.push(tree.left, tree.right)
    else if (tree.kind === 'call') for (const arg of tree.args) trees.push(arg)
    else if (tree.kind === 'ref') {
      const { area, tab } = tree
      const exceedsGrid = area && (area.bottom >= MAX_ROWS || area.right >= MAX_COLS)
      if (exceedsGrid && [...tabNamed(tab).outsideGrid.values()].some((cell) => inRange(area, cell)))
        return true
    }
  }
  return false
}

/** Computes each cell of a tab when it is first asked for. */
class TabMemo implements TabCells {
  readonly rows: number
  readonly outsideGrid: TabRecord['outsideGrid']
  private readonly cols: number
  /** Row by row; undefined for a formula that has not been computed yet. */
  private readonly values: (CellValue | undefined)[]
  private readonly formulas = new Map<number, Tree>()
  private readonly lookup: (name?: string) => TabCells

  constructor(tab: TabRecord, otherTab: (name: string) => TabCells) {
    const { cols, rows } = usedGrid(tab)
    this.cols = cols
    this.rows = rows
    this.outsideGrid = tab.outsideGrid
    this.lookup = (name) => (name === undefined ? this : otherTab(name))
    this.values = new Array(cols * rows).fill(null)
    for (const cell of tab.cells.values()) {
      const { col, row, value } = cell
      const index = row * cols + col
      if (isFormula(value)) {
        if (!cellTrees.has(cell)) cellTrees.set(cell, treeOf(value.slice(1)))
        this.formulas.set(index, cellTrees.get(cell) as Tree)
        this.values[index] = undefined
      } else this.values[index] = typeof value === 'string' ? (plainNumber(value) ?? value) : value
    }
  }

  at(col: number, row: number): Step<Operand> {
    if (col >= this.cols || row >= this.rows) return null
    const index = row * this.cols + col
    const value = this.values[index]
    return value === undefined ? this.compute(index) : value
  }

  private *compute(index: number): Task<Operand> {
    this.values[index] = CYCLE // the value for a circular reference, which reads this cell while it is being computed
    const formula = this.formulas.get(index) as Tree
    const value = readsOutsideGrid(formula, this.lookup)
      ? OUTSIDE
      : first(yield evaluate(formula, this.lookup))
    this.values[index] = value
    return value
  }
}
