import { MAX_COMMENT_TEXT } from '@pelmoria/contract'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { Button, fieldClass, tooltip } from '../kit'
import { REGION_TAG } from '../picked'
import { CANVAS_COPY } from './texts'
import type { PendingPick } from './use-canvas'

const QUOTED_LENGTH = 24

interface Props {
  pick: PendingPick
  /** The typed text. It is stored outside the form, which unmounts when the mode changes. */
  draft: RefObject<string>
  /** Without a note, the selection is discarded. */
  onEnd: (note?: string) => void
}

/** The form for a note about the selected element. */
export const NoteForm = ({ pick, draft, onEnd }: Props) => {
  const input = useRef<HTMLInputElement>(null)
  const [text, setText] = useState(draft.current)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each pick has taken the focus into its frame
  useEffect(() => input.current?.focus(), [pick])

  const what = pick.tag === REGION_TAG ? CANVAS_COPY.regionLabel : `<${pick.tag}>`
  const quoted = pick.text && ` "${pick.text.slice(0, QUOTED_LENGTH)}"`
  return (
    <form
      aria-label={CANVAS_COPY.noteAdd}
      onSubmit={(event) => {
        event.preventDefault()
        if (text.trim()) onEnd(text.trim())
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
          onChange={({ target }) => {
            setText(target.value)
            draft.current = target.value
          }}
          onKeyDown={(event) => {
            if (event.key !== 'Escape') return
            event.stopPropagation()
            onEnd()
          }}
          className={fieldClass('mr-1 min-w-0 text-ellipsis')}
        />
        <Button type="submit" variant="primary" disabled={!text.trim()}>
          {CANVAS_COPY.noteAdd}
        </Button>
        <Button variant="ghost" onClick={() => onEnd()}>
          {CANVAS_COPY.noteCancel}
        </Button>
      </div>
    </form>
  )
}
