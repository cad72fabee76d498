/*
 * Collects the areas that the formulas of all tabs refer to, once, and returns a lookup over them.
 * Cells outside the grid count as well.
 */
import { isFormula } from '../file/cell-text'
import type { TabRecord } from '../file/sheet-file'
import { type Area, type Cell, inRange, rangeName } from '../formula/refs'
import { tokenize } from '../formula/tokenize'

/** Returns a function that tells whether any formula of the sheet refers to a cell. */
export const cellsRead = (tabs: TabRecord[]): ((tab: TabRecord, cell: Cell) => boolean) => {
  // Keyed by lower-case tab name, then by range name, so a range used in many formulas is stored
  // and tested once.
  const areas = new Map<string, Map<string, Area>>()
  for (const { name, cells, outsideGrid } of tabs) {
    for (const { value } of [...cells.values(), ...outsideGrid.values()]) {
      for (const token of (isFormula(value) && tokenize(value.slice(1))) || []) {
        if (token.kind !== 'ref' || !token.area) continue
        // A reference without a tab means the tab that holds the formula.
        const tab = (token.tab ?? name).toLowerCase()
        areas.set(tab, (areas.get(tab) ?? new Map()).set(rangeName(token.area), token.area))
      }
    }
  }
  const byTab = new Map([...areas].map(([tab, ranges]) => [tab, [...ranges.values()]]))
  return ({ name }, cell) => !!byTab.get(name.toLowerCase())?.some((area) => inRange(area, cell))
}
