import { type ClipboardEvent, useRef } from 'react'
import { isFormula } from '../file/cell-text'
import type { TabValues } from '../file/compute-sheet'
import type { TabRecord } from '../file/sheet-file'
import { canBeCopiedWith, formulaAfterCut, formulaForCopy, type Move } from '../formula/formula-at'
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

/** The clipboard format for our own sheets. Other programs read the standard formats. */
const EXACT_TYPE = 'application/x-pelmoria-cells'

interface Copied extends Source {
  file: string
  /** The text stored as `EXACT_TYPE`, by which a paste recognises this copy. */
  text: string
  formulas: string
  values: string
  isCut: boolean
  /** The cut cells at their new place. */
  pasted?: PastedCell[]
}

/** For a move along a row or column: whether the cells between the old and the new place are blank. */
const hasRoom = ({ tab, area }: Source, { col, row }: Cell): boolean => {
  const { left, top, right, bottom } = area
  const between =
    col === left
      ? { top: Math.min(top, row) + bottom - top + 1, bottom: Math.max(top, row) - 1 }
      : { left: Math.min(left, col) + right - left + 1, right: Math.max(left, col) - 1 }
  return cellsIn({ tab, area: { ...area, ...between } }).every(([, value]) => value === null)
}

/** The handlers that copy, cut and paste the selected cells. */
export const useClipboard = (
  tab: TabRecord,
  valueAt: TabValues | undefined,
  { area, range, ref, edit, file, selection }: CellStore,
  /** For cut cells, `before` is their tab at the time of the cut, and `move` is given if they come from this file. */
  onPaste: (cells: PastedCell[], move?: Move, before?: TabRecord) => void,
  clear: () => void,
) => {
  const start = { col: area.left, row: area.top }
  const copied = useRef<Copied>(undefined)

  const copy = (event: ClipboardEvent, isCut = false) => {
    if (edit || !valueAt) return
    event.preventDefault()
    // End with a line break, so that the copy of a blank cell is not empty. `paste` takes an empty text for one that
    // another program has copied.
    const formulas = `${copiedText(tab, valueAt, area, 'moved')}\n`
    const values = `${copiedText(tab, valueAt, area, 'exact')}\n`
    // Other windows of the application paste this text.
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
    const exactText = event.clipboardData.getData(EXACT_TYPE)
    const lastCopy = copied.current?.text === exactText ? copied.current : undefined
    const isSameFile = lastCopy?.file === file
    const isSameTab = isSameFile && lastCopy.tab.name === tab.name
    // The first paste moves cut cells, and later ones copy them from there. If an undo has put them back, a paste
    // copies them from their old place.
    const pasted = lastCopy?.pasted && holdsMost(tab, lastCopy.pasted) ? lastCopy.pasted : undefined
    const isCut = lastCopy?.isCut && !pasted && !(isSameTab && holdsMost(tab, cellsIn(lastCopy)))
    const moveTo = (corner: Cell): Move | undefined =>
      lastCopy && {
        cut: lastCopy.area,
        right: corner.col - lastCopy.area.left,
        down: corner.row - lastCopy.area.top,
        // Not checked for copies: one cell may fill a whole column, and each check goes through the whole tab.
        hasRoom: isCut && isSameTab && hasRoom(lastCopy, corner),
        tabs: isSameFile && !isSameTab ? { from: lastCopy.tab.name, to: tab.name } : undefined,
      }
    const text = lastCopy?.formulas ?? (exactText || pastedText(event.clipboardData))
    const source = lastCopy && { ...lastCopy, isCut }
    const pastedAt = (corner: Cell) => {
      if (pasted) return copiesOf(pasted, tab, corner)
      const move = moveTo(corner)
      const values =
        lastCopy && !isSameTab ? pastedCells(lastCopy.values, tab, corner, true, source) : undefined
      return pastedCells(text, tab, corner, exactText !== '', source).map((cell, at): PastedCell => {
        const [ref, value, num] = cell
        if (!move || !isFormula(value)) return cell
        const formula = value.slice(1)
        if (isSameTab && !isCut) return [ref, `=${formulaForCopy(formula, move.right, move.down)}`, num]
        // In another tab, a copied formula would refer to that tab's cells. Paste its value instead, unless the cells
        // that it refers to were copied too.
        const isKept = isSameTab || (isCut && isSameFile) || canBeCopiedWith(formula, move.cut, isSameFile)
        return isKept ? [ref, `=${formulaAfterCut(formula, move, true)}`, num] : (values?.[at] ?? cell)
      })
    }
    const cells = pastedAt(start)
    if (cells.length === 0) return
    event.preventDefault()
    if (isCut) {
      lastCopy.pasted = cells
      onPaste(cells, isSameFile ? moveTo(start) : undefined, lastCopy.tab)
    } else {
      // Fill the selection with copies only for a single cell or for cells copied in this app. A website's table that
      // replaces a longer one must not be pasted twice, nor a copied row when a whole line is selected.
      const fills = (lastCopy && !selection.isLine) || cells.length === 1
      onPaste(fills ? cornersIn(area, cells).flatMap(pastedAt) : cells)
    }
  }

  return { onCopy: (event: ClipboardEvent) => copy(event), onCut: cut, onPaste: paste }
}
