/*
 * Renders the dated or assigned notes as a table, in the order that `timeline` gives. It holds no
 * state: ticking a box or pressing a note's text only calls back with the note's id, and the rows
 * change when the parent passes a new `board`.
 */
import { classes, EmptyState, tickClass } from '../kit'
import type { BoardFile } from './board-file'
import { timeline } from './board-text'
import { BOARD_COPY, BOARD_WORDS } from './texts'

interface Props {
  board: BoardFile
  /**
   * `done` is the state the person asks for, not the current one. The checkbox is controlled by
   * the note, so it shows the new state only once `board` contains it.
   */
  onDone: (id: string, done: boolean) => void
  onOpen: (id: string) => void
}

/** Shows the notes with an owner or a due date as a table. */
export const PlanView = ({ board, onDone, onOpen }: Props) => {
  // The sort runs on every render, so a note whose due date changes moves to its new place in the
  // table.
  const rows = timeline(board)
  if (rows.length === 0) return <EmptyState>{BOARD_COPY.planEmpty}</EmptyState>
  return (
    <table className="w-full table-fixed text-left text-sm">
      <thead className="text-xs text-muted-foreground">
        <tr className="h-7 *:font-normal">
          <th className="w-10">{BOARD_COPY.done}</th>
          <th>{BOARD_COPY.text}</th>
          <th className="w-20">{BOARD_COPY.owner}</th>
          <th className="w-22">{BOARD_COPY.due}</th>
        </tr>
      </thead>
      <tbody>
        {rows.map(({ id, text, owner, due, done = false }) => (
          <tr key={id} className="h-8 border-t">
            <td>
              <input
                type="checkbox"
                aria-label={`${text} ${BOARD_COPY.done}`}
                checked={done}
                onChange={({ target }) => onDone(id, target.checked)}
                className={tickClass('block')}
              />
            </td>
            <td className="pr-3">
              <button
                type="button"
                onClick={() => onOpen(id)}
                className={classes(
                  'block min-h-6 max-w-full truncate rounded-lg text-left',
                  done ? 'text-muted-foreground line-through' : 'hover:underline',
                )}
              >
                {text.trim() || BOARD_WORDS.emptyNote}
              </button>
            </td>
            <td className="truncate pr-3">{owner}</td>
            <td className="tabular-nums">{due}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
