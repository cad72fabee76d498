/*
 * Shows the selected range and the active cell's text, with controls for its format and an
 * optional button to ask. The text lives in the `CellStore`, so the input also shows what is typed
 * in the cell itself. Focus starts or takes over the edit for the bar, and leaving the input
 * commits it only while it still belongs to the bar.
 */
import type { KeyboardEvent } from 'react'
import { Button, fieldClass, IconButton, leavesWindow } from '../../kit'
import { type CellFormat, NUM_FORMATS } from '../file/cell-format'
import { SHEET_COPY } from '../texts'
import type { CellStore } from './cell-store'
import { breakLine } from './use-grid-keys'

interface Props {
  /**
   * The store changes in place and stays the same object, so wrapping the bar in `memo` could hide
   * its changes.
   */
  cells: CellStore
  /** The format of the active cell. */
  format: CellFormat
  /**
   * Gets only the changed property. The automatic format arrives as `{ num: undefined }`, so a
   * receiver must tell that from a missing `num`.
   */
  onFormat: (change: CellFormat) => void
  onAsk?: () => void
}

export const FormulaBar = ({ cells, format, onFormat, onAsk }: Props) => {
  // Enter goes straight down, without returning to the column where a row began. `move` and
  // `cancel` close the edit before the focus leaves, so the blur that follows finds nothing to
  // commit, and Escape really discards the text.
  const keyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && event.altKey) breakLine()
    else if (event.key === 'Enter') cells.move(0, 1)
    else if (event.key === 'Escape') cells.cancel()
    else return
    event.preventDefault()
  }
  return (
    <div className="flex shrink-0 flex-wrap items-center gap-1 px-3 pb-2">
      <div className="flex flex-[1_1_240px] items-center gap-1">
        <output
          aria-label={SHEET_COPY.selection}
          className="min-w-14 shrink-0 px-1 text-xs font-medium text-muted-foreground tabular-nums"
        >
          {cells.range}
        </output>
        <input
          data-formula-bar
          aria-label={SHEET_COPY.content}
          autoComplete="off"
          spellCheck={false}
          value={cells.edit?.text ?? cells.stored}
          onFocus={() => cells.editCell('bar')}
          onChange={(event) => cells.editCell('bar', event.target.value)}
          onKeyDown={keyDown}
          data-saves-on-leave
          data-editing={cells.edit && cells.edit.text !== cells.edit.start}
          onBlur={(event) => leavesWindow(event) || cells.commit('bar')}
          className={fieldClass('w-0 flex-1')}
        />
      </div>
      <div className="ml-auto flex items-center gap-1">
        <IconButton
          label={SHEET_COPY.bold}
          aria-pressed={format.bold === true}
          onClick={() => onFormat({ bold: !format.bold })}
          className="font-semibold"
        >
          {SHEET_COPY.boldMark}
        </IconButton>
        <select
          aria-label={SHEET_COPY.numFormat}
          value={format.num ?? ''}
          onChange={(event) => onFormat({ num: NUM_FORMATS.find((num) => num === event.target.value) })}
          className={fieldClass('w-auto')}
        >
          <option value="">{SHEET_COPY.automatic}</option>
          {NUM_FORMATS.map((num) => (
            <option key={num} value={num}>
              {SHEET_COPY.numFormats[num]}
            </option>
          ))}
        </select>
        {onAsk && (
          <Button size="sm" onClick={onAsk}>
            {SHEET_COPY.ask}
          </Button>
        )}
      </div>
    </div>
  )
}
