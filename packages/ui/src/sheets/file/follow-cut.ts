import { formulaAfterCut, type Move } from '../formula/formula-at'
import { inRange } from '../formula/refs'
import { isFormula } from './cell-text'
import type { TabRecord } from './sheet-file'
import type { CellChange, TabChange } from './sheet-op'

/**
 * The changes by which the formulas of all tabs follow the cells of one that have moved. A formula that was typed there
 * since they were cut, when the tab was as `before`, means the cells that are there now.
 */
export const followCut = (
  tabs: TabRecord[],
  moved: TabRecord,
  move: Move,
  before: TabRecord = moved,
): TabChange[] =>
  tabs.map((tab) => {
    const cells: CellChange[] = []
    for (const [ref, cell] of tab.cells) {
      const { value } = cell
      const isNew = inRange(move.cut, cell) || before.cells.get(ref)?.value !== value
      if (!isFormula(value) || (tab === moved && isNew)) continue
      const now = `=${formulaAfterCut(value.slice(1), move, false, moved.name, tab !== moved)}`
      if (now !== value) cells.push([ref, now, value])
    }
    return { tab: tab.name, cells }
  })
