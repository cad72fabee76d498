import { formulaAfterCut, type Move } from '../formula/formula-at'
import { isFormula } from './cell-text'
import type { TabRecord } from './sheet-file'
import type { CellChange, TabChange } from './sheet-op'

/** The changes by which the formulas of all tabs follow the cells of one that have moved. */
export const followCut = (tabs: TabRecord[], moved: TabRecord, move: Move): TabChange[] =>
  tabs.map((tab) => {
    const cells: CellChange[] = []
    for (const [ref, { value }] of tab.cells) {
      if (!isFormula(value)) continue
      const now = `=${formulaAfterCut(value.slice(1), move, false, tab === moved ? undefined : moved.name)}`
      if (now !== value) cells.push([ref, now, value])
    }
    return { tab: tab.name, cells }
  })
