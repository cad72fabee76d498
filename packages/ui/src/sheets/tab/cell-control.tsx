import { type ChangeEvent, type FocusEvent, useRef } from 'react'
import { leavesWindow } from '../../kit'
import type { NumFormat } from '../file/cell-format'
import { typed } from '../file/cell-text'
import { SHEET_COPY } from '../texts'
import type { Cursor } from './use-cursor'

interface ChoicesProps {
  cursor: Cursor
  choices: string[]
  /** The cell's. */
  num: NumFormat | undefined
  onChoose: (choice: string) => void
}

const Choices = ({ cursor: { ref, stored }, choices, num, onChoose }: ChoicesProps) => {
  // A choice such as 10% is stored as 0.1.
  const value = typed(stored, num)
  const chosen = choices.find((choice) => typed(choice, num) === value) ?? stored
  return (
    <select
      aria-label={SHEET_COPY.choose(ref)}
      tabIndex={-1}
      value={chosen}
      onChange={(event) => onChoose(event.target.value)}
    >
      {[...new Set(['', ...choices, chosen])].map((choice) => (
        // A stored value that is no choice is shown, but not offered.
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
 * The active cell's input and drop-down. The input is there, unseen, before any edit: an input method composes only in
 * a field that has the focus from the first key on.
 */
export const CellControl = ({ choices, text, ...props }: Props) => {
  const { ref, stored, edit, type, cancel, commit } = props.cursor
  /** The entry was closed by a press outside the cells, such as on a format or on a card of the agent. */
  const left = useRef(false)
  const change = ({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) => {
    const isUndone = target.value === '' && (nativeEvent as InputEvent).inputType === 'historyUndo'
    // What the cell held before the entry is still there.
    if (isUndone && edit?.isEntry) cancel()
    else type('cell', target.value)
  }
  const leave = (event: FocusEvent) => {
    if (leavesWindow(event) || event.relatedTarget?.matches('[data-formula-bar]')) return
    left.current = edit?.place === 'cell' && isElsewhere(event)
    commit('cell')
  }
  const comeBack = (event: FocusEvent) => {
    // Who is led back goes on with the entry, and who presses the cell begins anew.
    const isPressed = event.currentTarget.closest('[data-active]')?.matches(':active')
    if (left.current && isElsewhere(event) && !isPressed) type('cell', stored)
    left.current = false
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
        onFocus={comeBack}
        onBlur={leave}
      />
    </>
  )
}

/** Whether the focus goes out of the cells, or comes from there. */
const isElsewhere = ({ relatedTarget }: FocusEvent) => !relatedTarget?.closest('[role=grid]')
