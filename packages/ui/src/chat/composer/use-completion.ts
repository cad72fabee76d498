import { type KeyboardEvent, useState } from 'react'

export interface CompletionRow {
  id: string
  name: string
  detail: string
  /** The text of the message box after the row is picked. */
  text: string
  disabled?: boolean
  /** The typed word may mean something else. Enter picks the row only after the person has moved to it. */
  guess?: boolean
}

/** The suggestions for the word that is being typed. */
export interface Completion {
  kind: 'skill' | 'project' | 'computer'
  label: string
  rows: CompletionRow[]
  /** Why there are no suggestions. */
  note?: string
}

export const listId = ({ kind }: Completion) => `composer-${kind}s`
export const rowId = ({ kind }: Completion, index: number) => `composer-${kind}-${index}`

/** The state and the keyboard handling of the menu above the message box. */
export const useCompletion = (
  text: string,
  completion: Completion | undefined,
  onPick: (row: CompletionRow) => void,
) => {
  const [highlight, setHighlight] = useState({ text, index: 0, moved: false })
  if (highlight.text !== text) setHighlight({ text, index: 0, moved: false })
  // After Escape the menu stays closed until the person has finished the word.
  const [menuOff, setMenuOff] = useState(false)
  if (menuOff && !completion) setMenuOff(false)

  const open = !menuOff && completion?.rows.length ? completion : undefined
  const rows = open?.rows ?? []
  const active = Math.min(highlight.index, rows.length - 1)
  const enterPicks = highlight.moved || !rows[active]?.guess
  const move = (index: number) => setHighlight({ text, index, moved: true })
  // Hovering does not set `moved`: Enter must not pick an uncertain suggestion just because the pointer is over it.
  const onHighlight = (index: number) =>
    setHighlight((now) => (now.index === index ? now : { ...now, index }))

  /** Returns whether the menu has handled the key. */
  const handleKey = ({ key, shiftKey }: KeyboardEvent): boolean => {
    const row = rows[active]
    if (!row) return false
    if (key === 'ArrowDown') move((active + 1) % rows.length)
    else if (key === 'ArrowUp') move((active + rows.length - 1) % rows.length)
    else if (key === 'Escape') setMenuOff(true)
    else if (!row.disabled && (key === 'Tab' || (key === 'Enter' && !shiftKey && enterPicks))) onPick(row)
    else return false
    return true
  }

  return {
    handleKey,
    menu: open && { completion: open, active: enterPicks ? active : undefined, onHighlight, onPick },
    attributes: {
      'aria-controls': open && listId(open),
      'aria-activedescendant': open && rowId(open, active),
    },
  }
}
