import { type Cells, evaluate, type Lookup, treeOf } from '../formula/evaluate'
import type { Tree } from '../formula/parse'
import { run, type Step, type Task } from '../formula/task'
import { type CellValue, first, type Operand } from '../formula/values'
import { isFormula, plainNumber } from './cell-text'
import type { SheetFile, StoredCell, TabRecord } from './sheet-file'
import { usedGrid } from './tab-queries'

/** A cell's computed value; blank for a cell that is not stored. */
export type TabValues = (col: number, row: number) => CellValue

const NO_TAB: Cells = { at: () => ({ error: '#REF!' }), rows: 0 }
const CYCLE: CellValue = { error: '#CYCLE!' }

/** An edit keeps the objects of the other cells, so it parses one formula also where there are too many for the cache. */
const cellTrees = new WeakMap<StoredCell, Tree>()

/** The values of every tab, by its exact name. The order of the file decides where a circle is entered. */
export const computeSheet = ({ tabs }: SheetFile): Map<string, TabValues> => {
  const byName = new Map<string, Cells>()
  const memos = tabs.map((tab) => {
    const memo = new TabMemo(tab, (name) => byName.get(name.toLowerCase()) ?? NO_TAB)
    byName.set(tab.name.toLowerCase(), memo)
    return { tab, memo }
  })
  const values = new Map<string, TabValues>()
  for (const { tab, memo } of memos) {
    for (const { col, row } of tab.cells.values()) run(memo.at(col, row))
    values.set(tab.name, (col, row) => first(run(memo.at(col, row))))
  }
  return values
}

/** Computes each cell of a tab when it is first asked for. */
class TabMemo implements Cells {
  readonly rows: number
  private readonly cols: number
  /** Row by row; undefined for a formula that nobody has asked for. */
  private readonly values: (CellValue | undefined)[]
  private readonly formulas = new Map<number, Tree>()
  private readonly lookup: Lookup

  constructor(tab: TabRecord, otherTab: (name: string) => Cells) {
    const { cols, rows } = usedGrid(tab)
    this.cols = cols
    this.rows = rows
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
    this.values[index] = CYCLE // the answer to whoever asks while it is being computed
    const value = first(yield evaluate(this.formulas.get(index) as Tree, this.lookup))
    this.values[index] = value
    return value
  }
}
