import { type ClipboardEvent, useRef } from 'react'
import { isFormula } from '../file/cell-text'
import type { TabValues } from '../file/compute-sheet'
import type { StoredValue, TabRecord } from '../file/sheet-file'
import type { CellChange } from '../file/sheet-op'
import { formulaAfterCut, formulaAt, type Move } from '../formula/formula-at'
import { type Area, type Cell, cellsOf, inRange } from '../formula/refs'
import { copiedTable, copiedText } from './copied-text'
import { pastedCells } from './pasted-cells'
import { pastedText } from './pasted-text'
import type { Cursor } from './use-cursor'

/** A copy for other sheets, beside the one for other programs. */
const EXACT_TYPE = 'application/x-pelmoria-cells'

interface Copied {
  /** The file and the tab. */
  place: string
  /** As the clipboard has it, to tell whether that still holds this copy. */
  text: string
  formulas: string
  area: Area
  isCut: boolean
}

/** The handlers that copy, cut and paste the selected cells. */
export const useClipboard = (
  tab: TabRecord,
  valueAt: TabValues | undefined,
  { area, range, ref, edit, file }: Cursor,
  /** With a move, for cells that were cut from this tab. */
  onPut: (cells: CellChange[], move?: Move) => void,
  clear: () => void,
) => {
  const place = JSON.stringify([file, tab.name])
  const start = { col: area.left, row: area.top }
  /** In its own tab a copied formula stays one. Elsewhere it would compute with cells that mean something else. */
  const copied = useRef<Copied>(undefined)

  const copy = (event: ClipboardEvent, isCut = false) => {
    if (edit || !valueAt) return
    event.preventDefault()
    // The line's end tells blank cells from what other programs copy, which has no such text.
    const formulas = `${copiedText(tab, valueAt, area, 'moved')}\n`
    const text = isCut ? formulas : `${copiedText(tab, valueAt, area, 'exact')}\n`
    event.clipboardData.setData('text/plain', copiedText(tab, valueAt, area))
    // A single cell goes into a sentence.
    if (range !== ref) event.clipboardData.setData('text/html', copiedTable(tab, valueAt, area))
    event.clipboardData.setData(EXACT_TYPE, text)
    copied.current = { place, text, formulas, area, isCut }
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
    const own = last?.isCut || last?.place === place ? last : undefined
    // Cells that an undo has brought back, or that were filled anew, were only copied.
    const isBack =
      own?.place === place &&
      [...tab.cells.values()].some((cell) => cell.value !== null && inRange(own.area, cell))
    const isCut = own?.isCut && !isBack
    const text = own?.formulas ?? (exact || pastedText(event.clipboardData))
    const moveTo = ({ col, row }: Cell): Move | undefined =>
      own && { cut: own.area, right: col - own.area.left, down: row - own.area.top }
    const moved = (value: StoredValue, corner: Cell) => {
      const move = moveTo(corner)
      if (!move || !isFormula(value)) return value
      const formula = value.slice(1)
      return `=${isCut ? formulaAfterCut(formula, move, true) : formulaAt(formula, move.right, move.down)}`
    }
    const pastedAt = (corner: Cell) =>
      pastedCells(text, tab, corner, exact !== '').map(
        ([ref, value]): CellChange => [ref, moved(value, corner)],
      )
    const cells = pastedAt(start)
    if (cells.length === 0) return
    event.preventDefault()
    if (isCut) onPut(cells, own?.place === place ? moveTo(start) : undefined)
    else onPut(cells.length === 1 ? cellsOf(area).flatMap(pastedAt) : cells) // one cell fills the selection
  }

  return { onCopy: (event: ClipboardEvent) => copy(event), onCut: cut, onPaste: paste }
}
