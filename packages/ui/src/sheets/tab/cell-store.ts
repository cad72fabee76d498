import { clamp } from '@pelmoria/contract'
import { typed, withLineBreaks } from '../file/cell-text'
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
  /** Typed over what the cell held. The arrow keys then end the edit, until the person moves in the text. */
  isEntry: boolean
  /** The cell that was pressed for the end of the formula, as long as nothing is typed behind it. */
  pointed?: { before: string; corner: Cell }
}

interface Selection {
  active: Cell
  anchor?: Cell
  /** The column where the person began to fill the row with Tab. Enter goes back to it. */
  rowStart?: number
  /** The anchor is where a drag has ended, and the active cell where it began. */
  dragged?: boolean
  /** Somebody else has moved the rows, and the person may be reading elsewhere. */
  isCarried?: boolean
  /** A whole row or column, whose header was pressed. */
  isLine?: boolean
  /** An entry in the cell was closed by a press outside the grid, such as on a format or on a card of the agent. */
  isInterrupted?: boolean
}

type Press = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'metaKey' | 'ctrlKey' | 'altKey'>

const AT_A1: Selection = { active: { col: 0, row: 0 } }

const ARROWS = new Map<string, [right: number, down: number]>([
  ['ArrowDown', [0, 1]],
  ['ArrowUp', [0, -1]],
  ['ArrowRight', [1, 0]],
  ['ArrowLeft', [-1, 0]],
])

/** Whether an arrow key goes on to the next cell. In an unfinished formula it moves the caret. */
const isDone = ({ isEntry, text }: CellEdit): boolean => {
  const value = String(typed(text)) // with its last brackets closed
  const formula = value.startsWith('=') ? treeOf(value.slice(1)) : undefined
  return isEntry && !(formula?.kind === 'literal' && isError(formula.value))
}

const nothing = () => {
  const sheet = emptySheet('')
  const [tab] = sheet.tabs
  return { file: { name: '', text: '', updatedAt: 0 }, sheet, tab, size: gridSize(tab) }
}

/**
 * What is typed into the sheets of a conversation, and where: the tab on screen, the selected cells and the open edit.
 * The agent may change, move or remove any of them meanwhile.
 */
export class CellStore {
  selection = AT_A1
  /** Each new object asks the grid to take the focus. */
  focusWish: { touch: boolean } | undefined
  /** As long as it is open, its tab stays on screen, whatever happens to the files. */
  edit: CellEdit | undefined
  /** The tab on screen, or the last that was. */
  private shown: ReturnType<typeof nothing> & { listed?: Parsed } = nothing()
  /** The tab that the person has opened. */
  private tabName: string | undefined
  /** The tab that the person has just removed by an undo. Unlike other removed tabs, it does not stay on screen. */
  private undone: TabRecord | undefined
  private sheets: Pick<Sheets, 'apply'> | undefined

  constructor(private readonly onChange: () => void) {}

  /**
   * Returns the file and the tab to show, and moves the selection along. Called during the render, since an effect would
   * come after a frame with the new rows and the old selection. A repeated call changes nothing.
   */
  sync(sheets: Pick<Sheets, 'apply' | 'chosen' | 'read' | 'shown' | 'has' | 'isInGrid'>) {
    this.sheets = sheets
    const last = this.shown
    const chosen = sheets.chosen(this.edit && last.file.name)
    const edited = chosen && sheets.shown(chosen)
    const sheet = edited && !unreadableSheet(edited) ? edited : undefined
    const tabNamed = (name?: string) => sheet?.tabs.find((tab) => tab.name === name)
    const isSameFile = chosen?.name === last.file.name
    const renamed = isSameFile && sheet && renamedTab(last.sheet.tabs, sheet.tabs, last.tab)
    const same = isSameFile ? renamed || tabNamed(last.tab.name) : undefined
    const wanted = this.edit ? same : (tabNamed(this.tabName) ?? same)

    // A tab that somebody else removes stays while the person types there. The next letters would replace what another
    // one holds, or be lost while the agent is still writing the file.
    const isGone = isSameFile ? !wanted : !sheets.has(last.file.name)
    const isInUse = this.edit || (last.tab !== this.undone && sheets.isInGrid())
    if (isGone && isInUse) return { ...last, chosen }
    const tab = wanted ?? sheet?.tabs[0]
    if (!chosen || !sheet || !tab) return { chosen, file: chosen }
    // Further down, a shorter tab would look empty.
    if (!isSameFile || !wanted) this.selection = AT_A1

    const listed = sheets.read(chosen)
    this.shown = { file: chosen, sheet, tab, listed, size: tab === last.tab ? last.size : gridSize(tab) }
    if (tab === renamed) this.tabName = tab.name
    // The person's own changes show before the list has them.
    const isOthers = isSameFile && tab.name === last.tab.name && listed !== last.listed
    if (isOthers && !this.edit) this.carry(last.tab, tab)
    return { chosen, file: chosen, sheet, tab }
  }

  /** Moves the selection along when somebody else has moved its cell; after an edit, to where the text belongs. */
  private carry(before: TabRecord, now: TabRecord, typedAt?: Cell): void {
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

  /** Goes to the cells that an undo or a redo changes. */
  showChange(op: SheetOp): void {
    const { tabs } = this.shown.sheet
    if (op.op === 'removeTab') this.undone = tabs.find(({ name }) => name === op.name)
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

  /** What the active cell holds, as an edit of it begins. */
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

  /** The grid never shrinks away under the active cell. */
  get size(): GridSize {
    const { active } = this.selection
    const { cols, rows } = this.shown.size
    return { cols: Math.max(cols, active.col + 1), rows: Math.max(rows, active.row + 1) }
  }

  /** Changes the file on screen. */
  apply(op: SheetOp): void {
    this.sheets?.apply(this.file, op)
  }

  /** Stores a text in the active cell, or in the cell that had the name `ref` in the tab that the person has `seen`. */
  store(value: string, ref = this.ref, seen = this.shown.tab): void {
    this.apply({ op: 'set', tab: this.shown.tab.name, ref, value, seen })
  }

  /** Opens an edit, or carries on with the open one. Without a text, to change what is there. */
  type(place: CellEdit['place'], text?: string): void {
    const { edit, stored } = this
    const { seen, start } = edit ?? { seen: this.shown.tab, start: stored }
    const isEntry = text !== undefined && edit?.isEntry !== false
    this.setEdit({ seen, start, text: text ?? edit?.text ?? stored, place, isEntry })
  }

  cancel(): void {
    this.closeEdit()
    this.askFocus()
  }

  /** Closes the edit and stores its text, if the person has changed it. With a place, only an edit that is there. */
  commit(place?: CellEdit['place']): void {
    const { edit, ref } = this
    if (!edit || (place && place !== edit.place)) return
    // Closing an edit makes its input lose the focus, which commits again.
    this.closeEdit()
    if (edit.text !== edit.start) this.store(withLineBreaks(edit.text), ref, edit.seen)
  }

  /** The selection stays in place during an edit. Afterwards it follows the cell, which others may have moved. */
  private closeEdit(): void {
    const { edit, shown, selection } = this
    if (edit) this.carry(edit.seen, shown.tab, typedCell(edit.seen, shown.tab, selection.active))
    this.setEdit(undefined)
  }

  /** The focus has gone from the cell's input to another place in the grid, or outside. */
  leaveCell(isOutside: boolean): void {
    this.selection = { ...this.selection, isInterrupted: isOutside && this.edit?.place === 'cell' }
    this.commit('cell')
  }

  /**
   * Reopens the interrupted entry when the focus returns from outside the grid. A press on a cell has already selected
   * it anew.
   */
  returnToCell(isOutside: boolean): void {
    if (this.selection.isInterrupted && isOutside) this.type('cell', this.stored)
    this.selection = { ...this.selection, isInterrupted: false }
  }

  /** Commits, ends a range and moves, as far as the grid goes. Tab stays in the row that the person fills, Enter ends it. */
  move(right: number, down: number, filled?: 'row' | 'end of row'): void {
    // The grid grows with what was typed at its edge. There the next entry would replace it.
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

  /** Handles a key in the grid. Returns whether it has a meaning there. */
  pressKey({ key, shiftKey, metaKey, ctrlKey, altKey }: Press, isInInput: boolean): boolean {
    const { edit } = this
    const arrow = ARROWS.get(key)
    const isPlain = !metaKey && !ctrlKey && !altKey
    if (key === 'Tab') this.move(shiftKey ? -1 : 1, 0, 'row')
    else if (key === 'Enter') this.move(0, 1, 'end of row')
    else if (edit) {
      if (key === 'Escape') this.cancel()
      else if (arrow && isPlain && !shiftKey && isDone(edit)) this.move(...arrow)
      else {
        if (key === 'F2' || key === 'Home' || key === 'End') this.type('cell')
        return false
      }
    } else if (arrow) this.move(...arrow)
    else {
      // Other characters are typed into the cell's input.
      const isCharacter = [...key].length === 1 && isPlain && !isInInput
      const deletes = key === 'Backspace' || key === 'Delete'
      if (!isCharacter && !deletes && key !== 'F2') return false
      this.move(0, 0, 'row')
      if (deletes) this.store('')
      else this.type('cell', isCharacter ? key : undefined)
    }
    return true
  }

  /** Returns whether the cell is selected now. In an open edit, the press may move the caret or name the cell instead. */
  press(cell: Cell, extend: boolean, touch: boolean): boolean {
    const isEdited = this.edit?.place === 'cell' && refName(cell) === this.ref
    if (isEdited) this.type('cell')
    if (isEdited || this.point(cell, extend)) return false
    this.commit()
    const { active, anchor, dragged } = this.selection
    this.select({ active: cell, anchor: extend ? (!dragged && anchor) || active : undefined })
    this.askFocus(touch)
    return true
  }

  /** Puts a pressed cell into an open formula that takes one, or all cells from the last one pressed. */
  point(cell: Cell, extend: boolean): boolean {
    const { edit } = this
    const { before, corner } = edit?.pointed ?? { before: edit?.text ?? '', corner: cell }
    if (!edit || !takesCell(before)) return false
    const from = extend ? corner : cell
    const name = refName(from) === refName(cell) ? refName(cell) : rangeName(areaBetween(from, cell))
    this.setEdit({ ...edit, text: before + name, pointed: { before, corner: from } })
    return true
  }

  /** Selects all cells from the active one to this. */
  drag(cell: Cell): void {
    const { active, anchor = active, rowStart } = this.selection
    if (refName(cell) === refName(anchor)) return
    this.select({ active, anchor: refName(cell) === this.ref ? undefined : cell, rowStart, dragged: true })
  }

  /** Selects a whole row or column, from its first cell to its last. */
  pressLine(first: Cell, last: Cell): void {
    this.commit()
    const anchor = refName(first) === refName(last) ? undefined : last
    this.select({ active: first, anchor, dragged: true, isLine: true })
  }

  askFocus(touch = false): void {
    this.focusWish = { touch }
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
