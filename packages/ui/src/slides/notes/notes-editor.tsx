import { type DesignFrame, MAX_SLIDE_NOTES } from '@pelmoria/contract'
import { type RefObject, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { Button, classes, fieldClass, usePageStore } from '../../kit'
import { NotesDraft, type NotesHost } from './notes-draft'
import { NOTES_COPY } from './texts'

type FlushSlot = RefObject<(() => Promise<void>) | null>

/** Props for the notes editors of a screen. The screen awaits `saveUnsaved` before it renames slides. */
export const useNotesSaves = () => {
  const flush: FlushSlot = useRef(null)
  const [running] = useState(() => new Set<Promise<void>>())
  return {
    flush,
    track(run: Promise<void>) {
      running.add(run)
      run.finally(() => running.delete(run))
    },
    async saveUnsaved() {
      await flush.current?.()
      await Promise.allSettled(running)
    },
  }
}

interface Props extends Omit<NotesHost, 'label'> {
  /** The editor stays with its first slide: render it with a `key` for each slide. */
  frame: DesignFrame
  n: number
  /** Only one line high, unless a conflict needs more room. */
  low?: boolean
  flush: FlushSlot
}

export const NotesEditor = ({ frame, n, low, flush, ...saves }: Props) => {
  const id = useId()
  const host = { ...saves, label: NOTES_COPY.label(n) }
  const latestHost = useRef(host)
  useLayoutEffect(() => {
    latestHost.current = host
  })
  const [draft] = useState(() => new NotesDraft(frame, () => latestHost.current))
  const { text, status } = usePageStore(draft)
  useEffect(() => draft.receive(frame), [draft, frame])
  useEffect(() => {
    flush.current = draft.save
    return () => {
      if (flush.current === draft.save) flush.current = null
      draft.save()
    }
  }, [draft, flush])

  // If the field is removed while the person types in it, focus the editor around it. Otherwise their keys could go to
  // the slide strip, where Backspace removes a slide.
  const field = useRef<HTMLTextAreaElement>(null)
  useLayoutEffect(
    () => () => {
      if (field.current && field.current === document.activeElement)
        field.current.closest<HTMLElement>('[tabindex="-1"]')?.focus({ preventScroll: true })
    },
    [],
  )

  return (
    <div
      className={classes(
        'flex shrink-0 flex-col gap-1.5 border-t bg-background px-3 pt-2 pb-3 text-xs',
        low && status !== 'conflict' ? 'h-20' : 'h-37.5',
      )}
    >
      <div className="flex items-center gap-2 whitespace-nowrap text-muted-foreground">
        <label htmlFor={id} className="font-semibold text-foreground">
          {host.label}
        </label>
        <span role="status" className={classes('truncate', status === 'failed' && 'text-danger')}>
          {NOTES_COPY.status[status]}
        </span>
        <span className="ml-auto tabular-nums">{`${text.length}/${MAX_SLIDE_NOTES}`}</span>
      </div>
      {status === 'conflict' && (
        <div role="alert" className="flex flex-wrap items-center gap-1">
          <span className="mr-auto text-warning">{NOTES_COPY.conflict}</span>
          <span className="flex gap-1">
            <Button size="sm" onClick={() => draft.keepMine()}>
              {NOTES_COPY.keepMine}
            </Button>
            <Button size="sm" onClick={() => draft.takeTheirs()}>
              {NOTES_COPY.takeTheirs}
            </Button>
          </span>
        </div>
      )}
      <div data-rail-foot className="flex min-h-0 flex-1">
        <textarea
          ref={field}
          id={id}
          value={text}
          placeholder={NOTES_COPY.placeholder}
          onChange={({ target }) => draft.type(target.value)}
          // Save now: a later save would redraw the slide while the person is already working on it.
          data-saves-on-leave
          onBlur={draft.save}
          className={fieldClass('resize-none')}
        />
      </div>
    </div>
  )
}
