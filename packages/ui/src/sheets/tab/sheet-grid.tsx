// biome-ignore-all lint/a11y/useSemanticElements: only the cells in view are drawn, each at its place, which a table cannot do
// biome-ignore-all lint/a11y/useFocusableInteractive: the focus stays in the grid or in the active cell's input
import './sheet-grid.css'
import { type ClipboardEvent, type MouseEvent, type PointerEvent, useRef } from 'react'
import { display } from '../file/cell-format'
import type { TabValues } from '../file/compute-sheet'
import type { StoredValue, TabRecord } from '../file/sheet-file'
import { cellKey, formatAt, optionsAt } from '../file/tab-queries'
import { colName, inRange, parseRef, refName } from '../formula/refs'
import { isError } from '../formula/values'
import { SHEET_COPY } from '../texts'
import { CellControl } from './cell-control'
import { copiedTable, copiedText } from './copied-text'
import { GridCell } from './grid-cell'
import { pastedCells } from './pasted-cells'
import type { Cursor } from './use-cursor'
import { useGridFocus } from './use-grid-focus'
import { useGridKeys } from './use-grid-keys'
import { type Column, NUMBERS_WIDTH, ROW_HEIGHT, useGridView } from './use-grid-view'

/** A copy for other sheets, beside the one for other programs. */
const EXACT_TYPE = 'application/x-pelmoria-cells'

interface Props {
  tab: TabRecord
  valueAt: TabValues | undefined
  cursor: Cursor
  fresh: ReadonlySet<string>
  /** A cell was pressed. */
  onSeen: (ref: string) => void
  /** Stores a text in the active cell. */
  onSet: (text: string) => void
  /** Stores exact values. */
  onPut: (cells: [ref: string, value: StoredValue][]) => void
}

export const SheetGrid = ({ tab, valueAt, cursor, fresh, onSeen, onSet, onPut }: Props) => {
  const grid = useRef<HTMLDivElement>(null)
  const { active, size, edit } = cursor
  const choices = edit ? undefined : optionsAt(tab, active)
  const { columns, rows, width, height } = useGridView(grid, tab, size, active)
  const focusHandlers = useGridFocus(grid, tab.name, cursor, choices !== undefined)
  const keyDown = useGridKeys(cursor, () => onSet(''))

  const press = (event: PointerEvent) => {
    const ref = refAt(event)
    const cell = parseRef(ref)
    if (!cell || (ref === cursor.ref && edit?.place === 'cell')) return
    cursor.press(cell, event.shiftKey, event.pointerType === 'touch')
    onSeen(ref)
  }
  const keepFocus = (event: MouseEvent) => {
    if (refAt(event) && !(event.target as Element).closest('input, select')) event.preventDefault()
  }
  const openEdit = (event: MouseEvent) => {
    if (edit || refAt(event) !== cursor.ref) return
    cursor.type('cell')
    cursor.askFocus()
  }

  const copy = (event: ClipboardEvent, form: 'exact' | 'moved' = 'exact') => {
    if (edit || !valueAt) return
    event.preventDefault()
    event.clipboardData.setData('text/plain', copiedText(tab, valueAt, cursor.area))
    // A single cell goes into a sentence.
    if (cursor.range !== cursor.ref)
      event.clipboardData.setData('text/html', copiedTable(tab, valueAt, cursor.area))
    event.clipboardData.setData(EXACT_TYPE, copiedText(tab, valueAt, cursor.area, form))
  }

  const cut = (event: ClipboardEvent) => {
    if (edit || !valueAt) return
    copy(event, 'moved')
    const taken = [...tab.cells].filter(([, cell]) => inRange(cursor.area, cell))
    if (taken.length > 0) onPut(taken.map(([ref]) => [ref, null]))
  }

  const paste = (event: ClipboardEvent) => {
    const { left, top } = cursor.area
    const text = event.clipboardData.getData(EXACT_TYPE) || event.clipboardData.getData('text/plain')
    const cells = edit ? [] : pastedCells(text, tab, { col: left, row: top })
    if (cells.length === 0) return
    event.preventDefault()
    onPut(cells)
  }

  const cellAt = (row: number, column: Column) => {
    const cell = { col: column.col, row }
    const ref = refName(cell)
    const value = valueAt?.(cell.col, row) ?? null
    const format = formatAt(tab, cell)
    const isActive = ref === cursor.ref
    return (
      <GridCell
        key={cell.col}
        {...column}
        name={ref}
        text={isActive && (edit || choices) ? '' : display(value, format)}
        kind={isError(value) ? 'error' : typeof value}
        bold={format.bold}
        align={format.align}
        fill={format.fill}
        selected={inRange(cursor.area, cell)}
        fresh={fresh.has(cellKey(tab.name, ref))}
        control={
          isActive && <CellControl cursor={cursor} choices={choices} num={format.num} onChoose={onSet} />
        }
      />
    )
  }

  return (
    <div
      ref={grid}
      role="grid"
      aria-label={tab.name}
      aria-multiselectable
      aria-rowcount={size.rows + 1}
      aria-colcount={size.cols + 1}
      tabIndex={0}
      {...focusHandlers}
      onKeyDown={keyDown}
      onPointerDown={press}
      onMouseDown={keepFocus}
      onDoubleClick={openEdit}
      onCopy={(event) => copy(event)}
      onCut={cut}
      onPaste={paste}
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
        {rows.map((row) => (
          <div
            key={row}
            role="row"
            aria-rowindex={row + 2}
            style={{ top: (row + 1) * ROW_HEIGHT, height: ROW_HEIGHT }}
          >
            <div role="rowheader" aria-colindex={1} style={{ width: NUMBERS_WIDTH }}>
              {row + 1}
            </div>
            {columns.map((column) => cellAt(row, column))}
          </div>
        ))}
      </div>
    </div>
  )
}

/** The name of the cell under the pointer; empty elsewhere. */
const refAt = ({ target }: MouseEvent): string =>
  (target as Element).closest<HTMLElement>('[data-cell]')?.dataset.cell ?? ''
