import type { ChangeEvent, FocusEvent } from 'react'
import { leavesWindow } from '../../kit'
import type { NumFormat } from '../file/cell-format'
import { parseTyped } from '../file/cell-text'
import { SHEET_COPY } from '../texts'
import type { CellStore } from './cell-store'

interface ChoicesProps {
  cells: CellStore
  choices: string[]
  /** The cell's number format. */
  num: NumFormat | undefined
}

const Choices = ({ cells, choices, num }: ChoicesProps) => {
  const { ref, stored } = cells
  // A choice such as 10% is stored as 0.1.
  const value = parseTyped(stored, num)
  const chosen = choices.find((choice) => parseTyped(choice, num) === value) ?? stored
  return (
    <select
      aria-label={SHEET_COPY.choose(ref)}
      tabIndex={-1}
      value={chosen}
      onChange={(event) => cells.store(event.target.value)}
    >
      {[...new Set(['', ...choices, chosen])].map((choice) => (
        // Shows a stored value that is not one of the choices, but does not offer it.
        <option key={choice} value={choice} hidden={choice !== '' && !choices.includes(choice)}>
          {choice}
        </option>
      ))}
    </select>
  )
}

interface Props extends Omit<ChoicesProps, 'choices'> {
  choices: string[] | undefined
  /** What the cell shows. */
  text: string
}

/**
 * The active cell's input and drop-down. The input exists before an edit begins, but is invisible: an input method can
 * compose a syllable only in a field that had the focus at its first key.
 */
export const CellControl = ({ choices, text, ...props }: Props) => {
  const { cells } = props
  const { ref, edit } = cells
  const change = ({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) => {
    const isUndone = target.value === '' && (nativeEvent as InputEvent).inputType === 'historyUndo'
    // Undo has emptied the input, so the cell shows its old value again.
    if (isUndone && edit?.isEntry) cells.cancel()
    else cells.editCell('cell', target.value)
  }
  const leave = (event: FocusEvent) => {
    const isInBar = event.relatedTarget?.matches('[data-formula-bar]')
    if (!leavesWindow(event) && !isInBar) cells.leaveCell(isOutside(event))
  }
  return (
    <>
      {choices && <Choices choices={choices} {...props} />}
      <input
        aria-label={SHEET_COPY.cellContent(ref)}
        aria-description={edit ? undefined : text}
        tabIndex={-1}
        autoComplete="off"
        spellCheck={false}
        data-editing={edit ? true : undefined}
        data-saves-on-leave
        value={edit?.text ?? ''}
        onChange={change}
        onFocus={(event) => cells.returnToCell(isOutside(event))}
        onBlur={leave}
      />
    </>
  )
}

/** For focus and blur events: whether the other element is outside the grid. */
const isOutside = ({ relatedTarget }: FocusEvent) => !relatedTarget?.closest('[role=grid]')
