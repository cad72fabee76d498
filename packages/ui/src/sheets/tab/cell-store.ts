import { clamp } from '@pelmoria/contract'
import { ARROWS } from '../../kit/arrows'
import { parseTyped, withLineBreaks } from '../file/cell-text'
import { movedCell, typedCell } from '../file/moved-cell'
import { emptySheet, MAX_COLS, MAX_ROWS, type TabRecord, unreadableSheet } from '../file/sheet-file'
import type { SheetOp } from '../file/sheet-op'
import { type GridSize, gridSize, renamedTab, storedText } from '../file/tab-queries'
import { treeOf } from '../formula/evaluate'
import { type Area, areaBetween, type Cell, parseRef, rangeName, refName } from '../formula/refs'
import { takesCell } from '../formula/takes-cell'
import { isError } from '../formula/values'
import type { Parsed } from './sheet-versions'
import type { Sheets } from './use-sheets'

/** What is being typed into the active cell. */
interface CellEdit {
  /** The tab as it was when the edit began. */
  seen: TabRecord
  /** The cell's text when the edit began. */
  start: string
  text: string
  place: 'cell' | 'bar'
  /**
   * The person has begun to type without opening the cell's text. The arrow keys then go to the next cell, and not
   * through the text.
   */
  isEntry: boolean
  /**
   * The cell reference that a press has inserted at the end of the formula. Another press replaces it, until something
   * is typed after it.
   */
  pointed?: { before: string; corner: Cell }
}

interface Selection {
  active: Cell
  anchor?: Cell
  /** The column where the person began to fill a row with Tab. Enter returns to it. */
  rowStart?: number
  /** The range was selected by dragging, from the active cell to `anchor`. */
  dragged?: boolean
  /**
   * The selection has moved because somebody else has moved its row. Do not scroll to it, since the person may be
   * reading elsewhere.
   */
  isCarried?: boolean
  /** A whole row or column, selected by its header. */
  isLine?: boolean
  /**
   * A press outside the grid has ended the typing in this cell, for instance on a format button. The typing continues
   * when the focus returns.
   */
  isInterrupted?: boolean
}

type Press = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'metaKey' | 'ctrlKey' | 'altKey'>

const AT_A1: Selection = { active: { col: 0, row: 0 } }

/**
 * Whether an arrow key ends the edit and moves to the next cell. It moves the caret instead if the person has opened
 * the cell's text, or in an unfinished formula.
 */
const arrowKeyLeaves = ({ isEntry, text }: CellEdit): boolean => {
  const value = String(parseTyped(text)) // `parseTyped` adds missing closing brackets
  const formula = value.startsWith('=') ? treeOf(value.slice(1)) : undefined
  const isUnfinished = formula?.kind === 'literal' && isError(formula.value)
  return isEntry && !isUnfinished
}

const emptyView = () => {
  const sheet = emptySheet('')
  const [tab] = sheet.tabs
  return { file: { name: '', text: '', updatedAt: 0 }, sheet, tab, size: gridSize(tab) }
}

/**
 * The state of the grid: the tab on screen, the selected cells and the cell that is being edited. The agent may change,
 * move or remove any of them meanwhile.
 */
export class CellStore {
  selection = AT_A1
  /** Each new object asks the grid to take the focus. */
  focusRequest: { touch: boolean } | undefined
  /** The cell that is being edited. Its tab stays on screen, even if somebody else removes it. */
  edit: CellEdit | undefined
  /** The tab on screen, or the last one that was. */
  private shown: ReturnType<typeof emptyView> & { listed?: Parsed } = emptyView()
  /** The tab that the person has opened. */
  private tabName: string | undefined
  /** The tab that the person has just removed by an undo. Unlike other removed tabs, it does not stay on screen. */
  private tabRemovedByUndo: TabRecord | undefined
  private sheets: Pick<Sheets, 'apply'> | undefined

  constructor(private readonly onChange: () => void) {}

  /**
   * Returns the file and the tab to show, and moves the selection with its cell. Called during the render, since an
   * effect would come after a frame with the new rows and the old selection. A repeated call changes nothing.
   */
  sync(sheets: Pick<Sheets, 'apply' | 'fileToShow' | 'read' | 'withPendingEdits' | 'hasFile' | 'isInGrid'>) {
    this.sheets = sheets
    const last = this.shown
    const chosen = sheets.fileToShow(this.edit && last.file.name)
    const edited = chosen && sheets.withPendingEdits(chosen)
    const sheet = edited && !unreadableSheet(edited) ? edited : undefined
    const tabNamed = (name?: string) => sheet?.tabs.find((tab) => tab.name === name)
    const isSameFile = chosen?.name === last.file.name
    const renamed = isSameFile && sheet && renamedTab(last.sheet.tabs, sheet.tabs, last.tab)
    const same = isSameFile ? renamed || tabNamed(last.tab.name) : undefined
    const wanted = this.edit ? same : (tabNamed(this.tabName) ?? same)

    // If somebody else removes the tab in which the person types, keep showing it. Otherwise the next letters would go
    // into another tab.
    const isGone = isSameFile ? !wanted : !sheets.hasFile(last.file.name)
    const isInUse = this.edit || (last.tab !== this.tabRemovedByUndo && sheets.isInGrid())
    if (isGone && isInUse) return { ...last, chosen }
    const tab = wanted ?? sheet?.tabs[0]
    if (!chosen || !sheet || !tab) return { chosen, file: chosen }
    // Selecting A1 also scrolls there: the previous scroll position could show an empty part of a shorter tab.
    if (!isSameFile || !wanted) this.selection = AT_A1

    const listed = sheets.read(chosen)
    this.shown = { file: chosen, sheet, tab, listed, size: tab === last.tab ? last.size : gridSize(tab) }
    if (tab === renamed) this.tabName = tab.name
    // A new `listed` brings only the changes of others: the person's own were on screen before.
    const isOthers = isSameFile && tab.name === last.tab.name && listed !== last.listed
    if (isOthers && !this.edit) this.followCell(last.tab, tab)
    return { chosen, file: chosen, sheet, tab }
  }

  /**
   * Moves the selection with its cell, which somebody else has moved. After an edit, `typedAt` is the cell into which
   * the typed text goes.
   */
  private followCell(before: TabRecord, now: TabRecord, typedAt?: Cell): void {
    const { active, anchor, rowStart = active.col } = this.selection
    const place = typedAt ?? movedCell(before, now, active)
    const [right, down] = [place.col - active.col, place.row - active.row]
    if (!right && !down) return
    this.selection = {
      ...this.selection,
      active: place,
      anchor: anchor && { col: Math.max(0, anchor.col + right), row: Math.max(0, anchor.row + down) },
      rowStart:
        rowStart === active.col ? place.col : movedCell(before, now, { ...active, col: rowStart }).col,
      isCarried: true,
    }
  }

  openTab(name: string): void {
    this.commit()
    this.tabName = name
    this.select(AT_A1)
  }

  /** Selects the cells that an undo or a redo changes. */
  showChange(op: SheetOp): void {
    const { tabs } = this.shown.sheet
    if (op.op === 'removeTab') this.tabRemovedByUndo = tabs.find(({ name }) => name === op.name)
    if (!('tab' in op) || !tabs.some(({ name }) => name === op.tab)) return
    this.tabName = op.tab
    const active = op.op === 'put' && parseRef(op.cells[0]?.[0] ?? '')
    this.select(active ? { active } : this.selection)
  }

  get file(): string {
    return this.shown.file.name
  }

  /** The active cell's name. */
  get ref(): string {
    return refName(this.selection.active)
  }

  /** The active cell's value as text for editing. */
  get stored(): string {
    return storedText(this.shown.tab, this.selection.active)
  }

  get area(): Area {
    const { active, anchor = active } = this.selection
    return areaBetween(anchor, active)
  }

  get range(): string {
    return this.selection.anchor ? rangeName(this.area) : this.ref
  }

  /** The grid always contains the active cell. */
  get size(): GridSize {
    const { active } = this.selection
    const { cols, rows } = this.shown.size
    return { cols: Math.max(cols, active.col + 1), rows: Math.max(rows, active.row + 1) }
  }

  /** Changes the file on screen. */
  apply(op: SheetOp): void {
    this.sheets?.apply(this.file, op)
  }

  /** Stores a text in the active cell, or in the cell that was called `ref` in `seen`, an earlier state of the tab. */
  store(value: string, ref = this.ref, seen = this.shown.tab): void {
    this.apply({ op: 'set', tab: this.shown.tab.name, ref, value, seen })
  }

  /**
   * Starts editing the active cell, or continues. Without `text`, the present text stays, and the arrow keys move
   * through it.
   */
  editCell(place: CellEdit['place'], text?: string): void {
    const { edit, stored } = this
    const { seen, start } = edit ?? { seen: this.shown.tab, start: stored }
    const isEntry = text !== undefined && edit?.isEntry !== false
    this.setEdit({ seen, start, text: text ?? edit?.text ?? stored, place, isEntry })
  }

  cancel(): void {
    this.closeEdit()
    this.askFocus()
  }

  /** Ends the edit, and stores its text if it has changed. With `place`, ends only an edit in that place. */
  commit(place?: CellEdit['place']): void {
    const { edit, ref } = this
    if (!edit || (place && place !== edit.place)) return
    // Close the edit first. Its input then loses the focus, which calls `commit` again, and that call must find no
    // edit.
    this.closeEdit()
    if (edit.text !== edit.start) this.store(withLineBreaks(edit.text), ref, edit.seen)
  }

  /** During an edit the selection does not move. Afterwards it follows the cell, which others may have moved. */
  private closeEdit(): void {
    const { edit, shown, selection } = this
    if (edit) this.followCell(edit.seen, shown.tab, typedCell(edit.seen, shown.tab, selection.active))
    this.setEdit(undefined)
  }

  /**
   * Stores the cell's entry when its input loses the focus. If the focus has left the grid (`isOutside`),
   * `returnToCell` can resume the entry.
   */
  leaveCell(isOutside: boolean): void {
    this.selection = { ...this.selection, isInterrupted: isOutside && this.edit?.place === 'cell' }
    this.commit('cell')
  }

  /**
   * The cell's input has the focus again. Resumes an entry that a press outside the grid has interrupted, unless the
   * person has selected a cell since.
   */
  returnToCell(isOutside: boolean): void {
    if (this.selection.isInterrupted && isOutside) this.editCell('cell', this.stored)
    this.selection = { ...this.selection, isInterrupted: false }
  }

  /**
   * Ends the edit and moves the selection within the grid. "row", for Tab, remembers the column in which the row began.
   * "end of row", for Enter, goes back to that column.
   */
  move(right: number, down: number, filled?: 'row' | 'end of row'): void {
    // Text at the edge of the grid makes it grow, but only after the save. Allow moving there now.
    const room = this.edit?.text ? 2 : 1
    this.commit()
    const { size } = this
    const { active, rowStart = active.col } = this.selection
    const cols = Math.max(size.cols, Math.min(active.col + room, MAX_COLS))
    const rows = Math.max(size.rows, Math.min(active.row + room, MAX_ROWS))
    const col = filled === 'end of row' ? rowStart : active.col + right
    this.select({
      active: { col: clamp(col, 0, cols - 1), row: clamp(active.row + down, 0, rows - 1) },
      rowStart: filled === 'row' ? rowStart : undefined,
    })
    this.askFocus()
  }

  /** Handles a key in the grid. Returns false if the browser should handle it. */
  pressKey({ key, shiftKey, metaKey, ctrlKey, altKey }: Press, isInInput: boolean): boolean {
    const { edit } = this
    const arrow = ARROWS.get(key)
    const isPlain = !metaKey && !ctrlKey && !altKey
    if (key === 'Tab') this.move(shiftKey ? -1 : 1, 0, 'row')
    else if (key === 'Enter') this.move(0, 1, 'end of row')
    else if (edit) {
      if (key === 'Escape') this.cancel()
      else if (arrow && isPlain && !shiftKey && arrowKeyLeaves(edit)) this.move(...arrow)
      else {
        // These keys move the caret, so from now on the arrow keys do, too.
        if (key === 'F2' || key === 'Home' || key === 'End') this.editCell('cell')
        return false
      }
    } else if (arrow) this.move(...arrow)
    else {
      // Characters typed into the cell's input arrive as its change event.
      const isCharacter = [...key].length === 1 && isPlain && !isInInput
      const deletes = key === 'Backspace' || key === 'Delete'
      if (!isCharacter && !deletes && key !== 'F2') return false
      this.move(0, 0, 'row') // deselects all other cells and takes the focus
      if (deletes) this.store('')
      else this.editCell('cell', isCharacter ? key : undefined)
    }
    return true
  }

  /**
   * Handles a press on a cell. Returns whether it was selected: during an edit, the press may move the caret or insert
   * the cell's name into the formula.
   */
  press(cell: Cell, extend: boolean, touch: boolean): boolean {
    const isEdited = this.edit?.place === 'cell' && refName(cell) === this.ref
    if (isEdited) this.editCell('cell')
    if (isEdited || this.insertReference(cell, extend)) return false
    this.commit()
    const { active, anchor, dragged } = this.selection
    this.select({ active: cell, anchor: extend ? (!dragged && anchor) || active : undefined })
    this.askFocus(touch)
    return true
  }

  /**
   * Inserts a reference to a pressed cell into the formula, if one can follow there. With `extend`, a range from the
   * last pressed cell.
   */
  insertReference(cell: Cell, extend: boolean): boolean {
    const { edit } = this
    const { before, corner } = edit?.pointed ?? { before: edit?.text ?? '', corner: cell }
    if (!edit || !takesCell(before)) return false
    const from = extend ? corner : cell
    const name = refName(from) === refName(cell) ? refName(cell) : rangeName(areaBetween(from, cell))
    this.setEdit({ ...edit, text: before + name, pointed: { before, corner: from } })
    return true
  }

  /** Selects the range from the active cell to this one. */
  drag(cell: Cell): void {
    const { active, anchor = active, rowStart } = this.selection
    if (refName(cell) === refName(anchor)) return
    this.select({ active, anchor: refName(cell) === this.ref ? undefined : cell, rowStart, dragged: true })
  }

  /** Selects a whole row or column, from its first cell to its last. */
  selectLine(first: Cell, last: Cell): void {
    this.commit()
    const anchor = refName(first) === refName(last) ? undefined : last
    this.select({ active: first, anchor, dragged: true, isLine: true })
  }

  /** After a `touch`, the on-screen keyboard stays closed. */
  askFocus(touch = false): void {
    this.focusRequest = { touch }
    this.onChange()
  }

  private select(selection: Selection): void {
    this.selection = selection
    this.onChange()
  }

  private setEdit(edit: CellEdit | undefined): void {
    this.edit = edit
    this.onChange()
  }
}
