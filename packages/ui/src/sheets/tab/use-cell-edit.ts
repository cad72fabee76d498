import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { inOneLine, withLineBreaks } from '../file/cell-text'
import type { TabRecord } from '../file/sheet-file'
import type { SheetOp } from '../file/sheet-op'
import type { Cell } from '../formula/refs'

/** An open edit knows where it belongs, whatever happens to the files meanwhile. */
export interface CellEdit {
  file: string
  tab: string
  ref: string
  /** The tab as it was when the edit began. */
  seen: TabRecord
  /** The cell's text when the edit began. */
  start: string
  text: string
  place: 'cell' | 'bar'
  /** Typed over what the cell held. The arrow keys then end the edit, until the person moves in the text. */
  isEntry: boolean
  /** The cell that was pressed for the end of the formula, as long as nothing is typed behind it. */
  pointed?: { before: string; corner: Cell }
}

/** Begins a new line in the focused input of an edit. */
export const breakLine = () => document.execCommand('insertText', false, inOneLine('\n'))

export type CellEditing = ReturnType<typeof useCellEdit>

export const useCellEdit = (apply: (file: string, op: SheetOp) => void) => {
  const [edit, setEdit] = useState<CellEdit>()
  // Closing an edit makes its input lose the focus before the next render, and that must find no open edit.
  const latest = useRef(edit)
  const set = (next: CellEdit | undefined) => {
    latest.current = next
    setEdit(next)
  }

  /** Closes the edit and stores its text, if the person has changed it. With a place, only an edit that is there. */
  const commit = (place?: CellEdit['place']) => {
    const open = latest.current
    if (!open || (place && place !== open.place)) return
    set(undefined)
    const { file, tab, ref, seen, text } = open
    if (text !== open.start) apply(file, { op: 'set', tab, ref, value: withLineBreaks(text), seen })
  }

  // The rail may close the tab to make room for another.
  const commitAtEnd = useEffectEvent(commit)
  useEffect(() => () => commitAtEnd(), [])

  return { edit, set, commit }
}
