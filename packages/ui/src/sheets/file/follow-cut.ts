import { formulaAfterCut, type Move } from '../formula/formula-at'
import { inRange } from '../formula/refs'
import { isFormula } from './cell-text'
import type { TabRecord } from './sheet-file'
import type { CellChange, TabChange } from './sheet-op'

/**
 * Updates the formulas of all tabs after cells were cut and pasted. `before` is the tab at the time of the cut: a
 * formula that was typed there since then refers to the cells as they are now, and stays.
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
