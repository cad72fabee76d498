// biome-ignore-all lint/a11y/useSemanticElements: only the cells in view are drawn, each at its place, which a table cannot do
// biome-ignore-all lint/a11y/useFocusableInteractive: the focus stays in the grid or in the active cell's input
import './sheet-grid.css'
import { type MouseEvent, type PointerEvent, useRef } from 'react'
import { display } from '../file/cell-format'
import type { TabValues } from '../file/compute-sheet'
import { formatAt } from '../file/format-at'
import type { TabRecord } from '../file/sheet-file'
import { cellKey, optionsAt, usedGrid } from '../file/tab-queries'
import type { Move } from '../formula/formula-at'
import { colName, inRange, parseRef, refName } from '../formula/refs'
import { isError } from '../formula/values'
import { SHEET_COPY } from '../texts'
import { CellControl } from './cell-control'
import type { CellStore } from './cell-store'
import { GridCell } from './grid-cell'
import type { PastedCell } from './pasted-cells'
import { useClipboard } from './use-clipboard'
import { useGridFocus } from './use-grid-focus'
import { useGridKeys } from './use-grid-keys'
import { type Column, NUMBERS_WIDTH, ROW_HEIGHT, useGridView } from './use-grid-view'

interface Props {
  tab: TabRecord
  valueAt: TabValues | undefined
  cells: CellStore
  fresh: ReadonlySet<string>
  onCellPress: (ref: string) => void
  /** For cut cells, `before` is their tab at the time of the cut, and `move` is given if they come from this file. */
  onPaste: (cells: PastedCell[], move?: Move, before?: TabRecord) => void
}

export const SheetGrid = ({ tab, valueAt, cells, fresh, onCellPress, onPaste }: Props) => {
  const grid = useRef<HTMLDivElement>(null)
  const { size, edit, area } = cells
  const { active } = cells.selection
  const choices = edit ? undefined : optionsAt(tab, active)
  const { columns, rows, width, height } = useGridView(grid, tab, size, active)
  const focusHandlers = useGridFocus(grid, tab.name, cells, choices !== undefined)
  const clear = () => {
    const filled = [...tab.cells].filter(([, cell]) => inRange(area, cell))
    if (filled.length === 0) return
    cells.apply({ op: 'put', tab: tab.name, cells: filled.map(([ref, { value }]) => [ref, null, value]) })
  }
  const clipboardHandlers = useClipboard(tab, valueAt, cells, onPaste, clear)
  const keyDown = useGridKeys(cells)

  /** Selects the whole line. Otherwise Delete after a press on a row's number would clear a cell elsewhere. */
  const pressHeader = ({ target, pointerType }: PointerEvent) => {
    const header = (target as Element).closest('[role=rowheader], [role=columnheader]')
    if (!header || pointerType !== 'mouse' || edit?.text.startsWith('=')) return
    const used = usedGrid(tab)
    const [right, bottom] = [Math.max(0, used.cols - 1), Math.max(0, used.rows - 1)]
    const row = Number(header.parentElement?.ariaRowIndex) - 2
    const col = Number(header.ariaColIndex) - 2
    if (row >= 0) cells.selectLine({ col: 0, row }, { col: right, row })
    else if (col >= 0) cells.selectLine({ col, row: 0 }, { col, row: bottom })
  }

  const isDragging = useRef(false)
  const press = (event: PointerEvent) => {
    isDragging.current = false
    const ref = refAt(event)
    const cell = parseRef(ref)
    if (!cell) return pressHeader(event)
    // A right click inside the selection keeps it, since the person may copy it next. Focus the grid itself: the active
    // cell may be out of view.
    if (event.button === 2 && !edit && inRange(area, cell)) {
      if (!grid.current?.contains(document.activeElement)) grid.current?.focus({ preventScroll: true })
      return
    }
    if (!cells.press(cell, event.shiftKey, event.pointerType === 'touch')) return
    onCellPress(ref)
    isDragging.current = event.pointerType === 'mouse' && !event.shiftKey
  }
  const drag = (event: PointerEvent) => {
    // The grid gets no `pointerup` from outside it, so check whether the button is still held.
    isDragging.current &&= event.buttons === 1
    const cell = isDragging.current && parseRef(refAt(event))
    if (cell) cells.drag(cell)
  }
  /** Extends the reference that the press has inserted into the formula. */
  const release = (event: PointerEvent) => {
    const cell = parseRef(refAt(event))
    if (cell && edit?.pointed) cells.insertReference(cell, true)
  }
  const keepFocus = (event: MouseEvent) => {
    if ((event.target as Element).closest('input, select')) return
    // A press outside the cells ends the edit. A formula stays open, since the person may be scrolling to its next
    // cell.
    if (!refAt(event) && !edit?.text.startsWith('=')) {
      if (!grid.current?.contains(document.activeElement)) return
      cells.commit()
    }
    event.preventDefault()
  }
  const openEdit = (event: MouseEvent) => {
    if (edit || refAt(event) !== cells.ref) return
    cells.editCell('cell')
    cells.askFocus()
  }

  const cellAt = (row: number, column: Column) => {
    const cell = { col: column.col, row }
    const ref = refName(cell)
    const value = valueAt?.(cell.col, row) ?? null
    const format = formatAt(tab, cell)
    const isActive = ref === cells.ref
    const text = display(value, format)
    return (
      <GridCell
        key={cell.col}
        {...column}
        name={ref}
        text={isActive && (edit || choices) ? '' : text}
        kind={isError(value) ? 'error' : typeof value}
        bold={format.bold}
        align={format.align}
        fill={format.fill}
        selected={inRange(area, cell)}
        fresh={fresh.has(cellKey(tab.name, ref))}
        control={isActive && <CellControl cells={cells} choices={choices} text={text} num={format.num} />}
      />
    )
  }

  return (
    <div
      ref={grid}
      data-own-keys
      role="grid"
      aria-label={tab.name}
      aria-multiselectable
      aria-rowcount={size.rows + 1}
      aria-colcount={size.cols + 1}
      tabIndex={0}
      {...focusHandlers}
      onKeyDown={keyDown}
      onPointerDown={press}
      onPointerMove={drag}
      onPointerUp={release}
      onMouseDown={keepFocus}
      onDoubleClick={openEdit}
      {...clipboardHandlers}
      className="sheet-grid"
      style={{ scrollPaddingTop: ROW_HEIGHT, scrollPaddingLeft: NUMBERS_WIDTH }}
    >
      <div role="rowgroup" className="relative" style={{ width, height, lineHeight: `${ROW_HEIGHT - 1}px` }}>
        <div role="row" aria-rowindex={1} style={{ height: ROW_HEIGHT }}>
          <div role="columnheader" aria-colindex={1} style={{ width: NUMBERS_WIDTH }}>
            <span className="sr-only">{SHEET_COPY.rowNumbers}</span>
          </div>
          {columns.map(({ col, ...place }) => (
            <div key={col} role="columnheader" aria-colindex={col + 2} style={place}>
              {colName(col)}
            </div>
          ))}
        </div>
        {rows.map(([row, inRow]) => (
          <div
            key={row}
            role="row"
            aria-rowindex={row + 2}
            style={{ top: (row + 1) * ROW_HEIGHT, height: ROW_HEIGHT }}
          >
            <div role="rowheader" aria-colindex={1} style={{ width: NUMBERS_WIDTH }}>
              {row + 1}
            </div>
            {inRow.map((column) => cellAt(row, column))}
          </div>
        ))}
      </div>
    </div>
  )
}

/** The name of the cell under the pointer; empty elsewhere. */
const refAt = ({ target }: MouseEvent): string =>
  (target as Element).closest<HTMLElement>('[data-cell]')?.dataset.cell ?? ''
