import { MAX_COMMENT_TEXT } from '@pelmoria/contract'
import { useEffect, useRef } from 'react'
import { Button, fieldClass, tooltip } from '../kit'
import { REGION_TAG } from '../picked'
import { useKeptState } from '../unsaved'
import { CANVAS_COPY } from './texts'
import type { NoteDraft, PendingPick } from './use-canvas'

const QUOTED_LENGTH = 24

interface Props {
  pick: PendingPick
  /** Where the typed text is stored, as a `NoteDraft`. */
  place: string
  /** False for a note that is restored when the canvas opens. The person may be typing elsewhere. */
  takesFocus: boolean
  onAdd: () => void
  onCancel: () => void
}

/** The form for a note about the selected element. */
export const NoteForm = ({ pick, place, takesFocus, onAdd, onCancel }: Props) => {
  const input = useRef<HTMLInputElement>(null)
  const [draft, setDraft] = useKeptState<NoteDraft | undefined>(place, undefined)
  const text = draft?.text ?? ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: each pick has taken the focus into its frame
  useEffect(() => {
    if (takesFocus) input.current?.focus()
  }, [pick])

  const what = pick.tag === REGION_TAG ? CANVAS_COPY.regionLabel : `<${pick.tag}>`
  const quoted = pick.text && ` "${pick.text.slice(0, QUOTED_LENGTH)}"`
  return (
    <form
      aria-label={CANVAS_COPY.noteAdd}
      onSubmit={(event) => {
        event.preventDefault()
        if (text.trim()) onAdd()
      }}
      className="flex shrink-0 flex-col gap-2 border-t p-3"
    >
      <p {...tooltip(`${pick.frame} · ${pick.selector}`)} className="truncate text-xs text-muted-foreground">
        {what}
        {quoted} · {pick.frame}
      </p>
      <div data-rail-foot className="flex gap-1">
        <input
          ref={input}
          aria-label={CANVAS_COPY.notePlaceholder}
          placeholder={CANVAS_COPY.notePlaceholder}
          maxLength={MAX_COMMENT_TEXT}
          value={text}
          onChange={({ target }) => setDraft(target.value ? { pick, text: target.value } : undefined)}
          onKeyDown={(event) => {
            if (event.key !== 'Escape') return
            event.stopPropagation()
            onCancel()
          }}
          className={fieldClass('mr-1 min-w-0 text-ellipsis')}
        />
        <Button type="submit" variant="primary" disabled={!text.trim()}>
          {CANVAS_COPY.noteAdd}
        </Button>
        <Button variant="ghost" onClick={onCancel}>
          {CANVAS_COPY.noteCancel}
        </Button>
      </div>
    </form>
  )
}
