import { MAX_COMMENT_TEXT } from '@pelmoria/contract'
import { type KeyboardEvent, useRef, useState } from 'react'
import { Button, fieldClass, isFieldRequested } from '../../kit'
import { COMMENT_COPY } from './texts'

interface Props {
  initial?: string
  label?: string
  /** Identifies the target of the comment. When it changes, the field takes the focus back from the slide. */
  place?: string | number
  busy: boolean
  onType(text: string): void
  onSave(text: string): Promise<void>
  onCancel(): void
}

const focusAtEnd = (field: HTMLTextAreaElement | null) => {
  // Leave the focus in the slide strip, where the person is moving with the arrow keys.
  if (!isFieldRequested() && document.activeElement?.closest('[data-slide-strip]')) return
  field?.focus({ preventScroll: true })
  field?.setSelectionRange(field.value.length, field.value.length)
}

export const CommentBox = ({ initial = '', label, place, busy, onType, onSave, onCancel }: Props) => {
  const [text, setText] = useState(initial)
  const [saving, setSaving] = useState(false)
  const form = useRef<HTMLFormElement>(null)
  const canSave = text.trim() !== '' && !busy

  const save = async () => {
    setSaving(true)
    await onSave(text.trim())
    setSaving(false)
  }
  const keyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && (event.metaKey || event.ctrlKey)) {
      event.preventDefault()
      form.current?.requestSubmit()
    } else if (event.key === 'Escape') {
      event.preventDefault()
      event.stopPropagation()
      onCancel()
    }
  }
  return (
    <form
      ref={form}
      onKeyDown={keyDown}
      onSubmit={(event) => {
        event.preventDefault()
        if (canSave) void save()
      }}
      className="flex flex-col gap-2"
    >
      {label && <p className="truncate text-xs text-muted-foreground">{label}</p>}
      <textarea
        key={place}
        ref={focusAtEnd}
        rows={3}
        maxLength={MAX_COMMENT_TEXT}
        aria-label={COMMENT_COPY.placeholder}
        placeholder={COMMENT_COPY.placeholder}
        value={text}
        readOnly={saving} // text typed during the save would be lost with the box
        onChange={({ target }) => {
          setText(target.value)
          onType(target.value)
        }}
        className={fieldClass('resize-none')}
      />
      <div className="flex justify-end gap-1">
        <Button size="sm" variant="ghost" onClick={onCancel}>
          {COMMENT_COPY.cancel}
        </Button>
        <Button size="sm" variant="primary" type="submit" disabled={!canSave}>
          {COMMENT_COPY.save}
        </Button>
      </div>
    </form>
  )
}
