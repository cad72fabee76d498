/*
 * Edits a name in local state and hands it over trimmed, by Enter or by the button. `initial` is
 * read only on mount, so a caller that reuses the row for another voice needs a new `key`.
 */
import { MAX_NAME_LENGTH } from '@pelmoria/contract'
import { type KeyboardEvent, useState } from 'react'
import { Button, fieldClass } from '../kit'
import { SPEAKER_COPY as COPY } from './texts'

type Props = { initial?: string; onSubmit: (name: string) => void; onCancel: () => void }

/**
 * Defined outside the component so that the ref stays the same function. An inline one would run
 * after each render and take the focus back.
 */
const focus = (field: HTMLInputElement | null) => field?.focus()

/** The row in which a voice's name is typed. */
export const TypedName = ({ initial = '', onSubmit, onCancel }: Props) => {
  const [text, setText] = useState(initial)
  const name = text.trim()
  const keyDown = (event: KeyboardEvent) => {
    // Enter does nothing while the name is blank, matching the disabled button.
    if (event.key === 'Enter' && name) {
      event.preventDefault() // else the key presses the button that gets the focus next
      onSubmit(name)
    }
    if (event.key === 'Escape') {
      // Keeps Escape from also reaching key handlers of the elements around this row.
      event.stopPropagation()
      onCancel()
    }
  }
  return (
    <div className="flex items-center gap-1.5">
      <input
        ref={focus}
        aria-label={COPY.field}
        placeholder={COPY.field}
        maxLength={MAX_NAME_LENGTH}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={keyDown}
        className={fieldClass('w-32 min-w-0')}
      />
      <Button variant="primary" disabled={!name} onClick={() => onSubmit(name)}>
        {COPY.ok}
      </Button>
      <Button variant="ghost" onClick={onCancel}>
        {COPY.cancel}
      </Button>
    </div>
  )
}
