import { clamp } from '@pelmoria/contract'
import { useMemo, useState } from 'react'
import { movedCell, typedCell } from '../file/moved-cell'
import { MAX_COLS, MAX_ROWS, type TabRecord } from '../file/sheet-file'
import { gridSize, storedText } from '../file/tab-queries'
import { areaBetween, type Cell, rangeName, refName } from '../formula/refs'
import { takesCell } from '../formula/takes-cell'
import type { CellEdit, CellEditing } from './use-cell-edit'

export interface Selection {
  active: Cell
  anchor?: Cell
  /** The column where the person began to fill the row with Tab. Enter goes back to it. */
  rowStart?: number
  /** The anchor is where a drag has ended, and the active cell where it began. */
  dragged?: boolean
  /** The person may be reading elsewhere: somebody else has moved the rows, or a header was pressed. */
  isCarried?: boolean
  /** A whole row or column, whose header was pressed. */
  isLine?: boolean
}

export const AT_A1: Selection = { active: { col: 0, row: 0 } }

export type Cursor = ReturnType<typeof useCursor>

/** The selection and the edit in the tab on screen, as the grid and the formula bar both move them. */
export const useCursor = (
  file: string,
  tab: TabRecord,
  { active, anchor, rowStart = active.col, dragged, isCarried, isLine }: Selection,
  select: (selection: Selection) => void,
  editing: CellEditing,
) => {
  /** Each new object asks the grid to take the focus. */
  const [focusWish, setFocusWish] = useState<{ touch: boolean }>()
  const askFocus = (touch = false) => setFocusWish({ touch })

  const ref = refName(active)
  const stored = storedText(tab, active)
  const area = areaBetween(anchor ?? active, active)
  // An edit whose file or tab has gone is not shown in another.
  const edit = editing.edit?.file === file && editing.edit.tab === tab.name ? editing.edit : undefined
  const { cols, rows } = useMemo(() => gridSize(tab), [tab])
  // The grid never shrinks away under the active cell.
  const size = { cols: Math.max(cols, active.col + 1), rows: Math.max(rows, active.row + 1) }

  // The edit's cell may have moved meanwhile, and not as far as the one where the row was begun.
  const seen = edit?.seen ?? tab
  const from = useMemo(() => typedCell(seen, tab, active) ?? active, [seen, tab, active])
  const start = movedCell(seen, tab, { ...active, col: rowStart })
  const toRowStart = rowStart === active.col ? 0 : start.col - from.col

  return {
    file,
    active,
    toRowStart,
    isCarried,
    isLine,
    ref,
    stored,
    area,
    range: anchor ? rangeName(area) : ref,
    size,
    edit,
    focusWish,
    askFocus,
    commit: editing.commit,

    /** Opens an edit, or carries on with the open one. Without a text, to change what is there. */
    type: (place: CellEdit['place'], text?: string) =>
      editing.set({
        file,
        tab: tab.name,
        ref,
        seen: edit?.seen ?? tab,
        start: edit?.start ?? stored,
        text: text ?? edit?.text ?? stored,
        place,
        isEntry: text !== undefined && edit?.isEntry !== false,
      }),

    /** Puts a pressed cell into an open formula that takes one, or all cells from the last one pressed. */
    point: (cell: Cell, extend: boolean): boolean => {
      const { before, corner } = edit?.pointed ?? { before: edit?.text ?? '', corner: cell }
      if (!edit || !takesCell(before)) return false
      const from = extend ? corner : cell
      const name = refName(from) === refName(cell) ? refName(cell) : rangeName(areaBetween(from, cell))
      editing.set({ ...edit, text: before + name, pointed: { before, corner: from } })
      return true
    },

    cancel: () => {
      editing.set(undefined)
      askFocus()
    },

    /** Commits, ends a range and moves, as far as the grid goes. */
    move: (right: number, down: number, staysInRow?: boolean) => {
      editing.commit()
      // The grid grows with what was typed at its edge. There the next entry would replace it.
      const room = edit?.text ? 2 : 1
      const cols = Math.max(size.cols, Math.min(from.col + room, MAX_COLS))
      const rows = Math.max(size.rows, Math.min(from.row + room, MAX_ROWS))
      select({
        active: { col: clamp(from.col + right, 0, cols - 1), row: clamp(from.row + down, 0, rows - 1) },
        rowStart: staysInRow ? from.col + toRowStart : undefined,
      })
      askFocus()
    },

    /** Selects all cells from the active one to this. */
    drag: (cell: Cell) => {
      const last = anchor ?? active
      if (refName(cell) !== refName(last))
        select({ active, anchor: refName(cell) === ref ? undefined : cell, rowStart, dragged: true })
    },

    /** Selects a whole row or column, from its first cell to its last. */
    pressLine: (first: Cell, last: Cell) => {
      editing.commit()
      const anchor = refName(first) === refName(last) ? undefined : last
      select({ active: first, anchor, dragged: true, isCarried: true, isLine: true })
    },

    press: (cell: Cell, extend: boolean, touch: boolean) => {
      editing.commit()
      select({ active: cell, anchor: extend ? (!dragged && anchor) || active : undefined })
      askFocus(touch)
    },
  }
}
