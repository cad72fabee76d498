import { SHEET_COPY } from '../texts'
import type { Cursor } from './use-cursor'

interface Props {
  cursor: Cursor
  choices: string[] | undefined
  onChoose: (choice: string) => void
}

/**
 * The active cell's drop-down or input. The input is there, unseen, before any edit: an input method composes only in
 * a field that has the focus from the first key on.
 */
export const CellControl = ({ cursor, choices, onChoose }: Props) => {
  const { ref, stored, edit } = cursor
  if (choices)
    return (
      <select
        aria-label={SHEET_COPY.choose(ref)}
        tabIndex={-1}
        value={stored}
        onChange={(event) => onChoose(event.target.value)}
      >
        {[...new Set(['', ...choices, stored])].map((choice) => (
          // A stored value that is no choice is shown, but not offered.
          <option key={choice} value={choice} hidden={choice !== '' && !choices.includes(choice)}>
            {choice}
          </option>
        ))}
      </select>
    )
  return (
    <input
      aria-label={SHEET_COPY.cellContent(ref)}
      tabIndex={-1}
      autoComplete="off"
      spellCheck={false}
      data-editing={edit ? true : undefined}
      value={edit?.text ?? ''}
      onChange={(event) => cursor.type('cell', event.target.value)}
      onBlur={({ relatedTarget }) => {
        if (!relatedTarget?.matches('[data-formula-bar]')) cursor.commit('cell')
      }}
    />
  )
}
