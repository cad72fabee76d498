import { type ClipboardEvent, useRef } from 'react'
import { isFormula } from '../file/cell-text'
import type { TabValues } from '../file/compute-sheet'
import type { TabRecord } from '../file/sheet-file'
import { countsWithin, formulaAfterCut, formulaAt, type Move } from '../formula/formula-at'
import type { Cell } from '../formula/refs'
import type { CellStore } from './cell-store'
import { copiedTable, copiedText } from './copied-text'
import {
  cellsIn,
  copiesOf,
  cornersIn,
  holdsMost,
  type PastedCell,
  pastedCells,
  type Source,
} from './pasted-cells'
import { pastedText } from './pasted-text'

/** A copy for other sheets, beside the one for other programs. */
const EXACT_TYPE = 'application/x-pelmoria-cells'

interface Copied extends Source {
  file: string
  /** As the clipboard has it, to tell whether that still holds this copy. */
  text: string
  formulas: string
  values: string
  isCut: boolean
  /** What came of the cut cells. */
  pasted?: PastedCell[]
}

/** The handlers that copy, cut and paste the selected cells. */
export const useClipboard = (
  tab: TabRecord,
  valueAt: TabValues | undefined,
  { area, range, ref, edit, file, selection }: CellStore,
  /** With a move, for cells that were cut from this file, and their tab as it was `before`. */
  onPaste: (cells: PastedCell[], move?: Move, before?: TabRecord) => void,
  clear: () => void,
) => {
  const start = { col: area.left, row: area.top }
  const copied = useRef<Copied>(undefined)

  const copy = (event: ClipboardEvent, isCut = false) => {
    if (edit || !valueAt) return
    event.preventDefault()
    // The line's end tells blank cells from what other programs copy, which has no such text.
    const formulas = `${copiedText(tab, valueAt, area, 'moved')}\n`
    const values = `${copiedText(tab, valueAt, area, 'exact')}\n`
    const text = isCut ? formulas : values
    event.clipboardData.setData('text/plain', copiedText(tab, valueAt, area))
    // No table for a single cell, which is usually pasted into a sentence.
    if (range !== ref) event.clipboardData.setData('text/html', copiedTable(tab, valueAt, area))
    event.clipboardData.setData(EXACT_TYPE, text)
    copied.current = { file, tab, text, formulas, values, area, isCut }
  }

  const cut = (event: ClipboardEvent) => {
    if (edit || !valueAt) return
    copy(event, true)
    clear()
  }

  const paste = (event: ClipboardEvent) => {
    if (edit) return
    const exact = event.clipboardData.getData(EXACT_TYPE)
    const last = copied.current?.text === exact ? copied.current : undefined
    const isSameFile = last?.file === file
    const isHere = isSameFile && last.tab.name === tab.name
    // Once they are pasted, cut cells are copied from there. What an undo has brought back is only copied, too.
    const pasted = last?.pasted && holdsMost(tab, last.pasted) ? last.pasted : undefined
    const isCut = last?.isCut && !pasted && !(isHere && holdsMost(tab, cellsIn(last)))
    const moveTo = ({ col, row }: Cell): Move | undefined => {
      if (!last) return undefined
      const { tab: from, area: cut } = last
      const [right, down] = [col - cut.left, row - cut.top]
      // Cells that the cut ones replace, such as a last entry, are in nobody's way.
      const between = right
        ? { left: Math.min(cut.left, col) + cut.right - cut.left + 1, right: Math.max(cut.left, col) - 1 }
        : { top: Math.min(cut.top, row) + cut.bottom - cut.top + 1, bottom: Math.max(cut.top, row) - 1 }
      // One copied cell may fill a whole column, and would go through all cells for each.
      const hasRoom =
        isCut &&
        isHere &&
        cellsIn({ tab: from, area: { ...cut, ...between } }).every(([, value]) => value === null)
      const tabs = isSameFile && !isHere ? { from: from.name, to: tab.name } : undefined
      return { cut, right, down, hasRoom, tabs }
    }
    const text = last?.formulas ?? (exact || pastedText(event.clipboardData))
    const source = last && { ...last, isCut }
    const pastedAt = (corner: Cell) => {
      if (pasted) return copiesOf(pasted, tab, corner)
      const move = moveTo(corner)
      const values = last && !isHere ? pastedCells(last.values, tab, corner, true, source) : undefined
      return pastedCells(text, tab, corner, exact !== '', source).map((cell, at): PastedCell => {
        const [ref, value, num] = cell
        if (!move || !isFormula(value)) return cell
        const formula = value.slice(1)
        if (isHere && !isCut) return [ref, `=${formulaAt(formula, move.right, move.down)}`, num]
        // In another tab, a copy would compute with cells that mean something else, unless they come along.
        const isKept = isHere || (isCut && isSameFile) || countsWithin(formula, move.cut, isSameFile)
        return isKept ? [ref, `=${formulaAfterCut(formula, move, true)}`, num] : (values?.[at] ?? cell)
      })
    }
    const cells = pastedAt(start)
    if (cells.length === 0) return
    event.preventDefault()
    if (isCut) {
      last.pasted = cells
      onPaste(cells, isSameFile ? moveTo(start) : undefined, last.tab)
    } else {
      // A table of a website that replaces a longer one must not come twice, nor a row in that of a wider tab.
      const fills = (last && !selection.isLine) || cells.length === 1
      onPaste(fills ? cornersIn(area, cells).flatMap(pastedAt) : cells)
    }
  }

  return { onCopy: (event: ClipboardEvent) => copy(event), onCut: cut, onPaste: paste }
}
