import { type ReactNode, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { Button, caretToEnd, classes, dateField, fieldClass, tickClass, tooltip } from '../kit'
import { BOARD_LIMITS, type BoardFile, type BoardNote, NOTE_COLORS } from './board-file'
import type { NotePatch } from './board-ops'
import { FILL } from './note-fill'
import { BOARD_COPY } from './texts'

interface Props {
  note: BoardNote
  board: BoardFile
  /** Returns whether the change was written. */
  onSave: (patch: NotePatch) => Promise<boolean>
  onClose: () => void
}

/** Edits one note. Each field is saved separately. */
export const NoteEditor = ({ note, board, onSave, onClose }: Props) => {
  const text = useField(note.text, (text) => onSave({ text }))
  const owner = useField(note.owner ?? '', (owner) => onSave({ owner }))
  const due = useField(note.due ?? '')
  const colors = useId()
  const box = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    // Select the placeholder text of a new note, so that typing replaces it.
    if (box.current?.value === BOARD_COPY.newNote) box.current.select()
    else caretToEnd(box.current)
  }, [])
  return (
    <section
      aria-label={BOARD_COPY.text}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.stopPropagation()
        onClose()
      }}
      className="flex shrink-0 flex-col gap-2 border-t p-3"
    >
      <textarea
        ref={box}
        {...text}
        // biome-ignore lint/a11y/noAutofocus: the person has just opened the note to write in it
        autoFocus
        rows={3}
        maxLength={BOARD_LIMITS.text}
        aria-label={BOARD_COPY.text}
        className={fieldClass('resize-none')}
      />
      <div data-rail-foot className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <Labelled label={BOARD_COPY.owner}>
          <input {...owner} maxLength={BOARD_LIMITS.owner} className={fieldClass('w-24')} />
        </Labelled>
        <Labelled label={BOARD_COPY.due}>
          <input
            {...due}
            {...dateField}
            onChange={(event) => {
              due.onChange(event)
              onSave({ due: event.target.value })
            }}
            className={fieldClass('w-36')}
          />
        </Labelled>
        <Labelled label={BOARD_COPY.done}>
          <input
            type="checkbox"
            checked={note.done ?? false}
            onChange={({ target }) => onSave({ done: target.checked })}
            className={tickClass()}
          />
        </Labelled>
        <Labelled label={BOARD_COPY.inGroup}>
          <select
            value={note.group ?? ''}
            onChange={({ target }) => onSave({ group: target.value || null })}
            className={fieldClass('w-32')}
          >
            <option value="">{BOARD_COPY.noGroup}</option>
            {board.groups.map(({ id, title }) => (
              <option key={id} value={id}>
                {title}
              </option>
            ))}
          </select>
        </Labelled>
        <div role="radiogroup" aria-label={BOARD_COPY.color} className="flex gap-1">
          {NOTE_COLORS.map((color) => (
            <input
              key={color}
              type="radio"
              name={colors}
              {...tooltip(BOARD_COPY.colorName[color])}
              aria-label={BOARD_COPY.colorName[color]}
              checked={color === note.color}
              onChange={() => onSave({ color })}
              className={classes(
                'size-6 cursor-pointer appearance-none rounded-full border-2 border-foreground/10 checked:border-foreground',
                FILL[color],
              )}
            />
          ))}
        </div>
        <Button size="sm" className="ml-auto" onClick={onClose}>
          {BOARD_COPY.close}
        </Button>
      </div>
    </section>
  )
}

const Labelled = ({ label, children }: { label: string; children: ReactNode }) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the child is the control
  <label className="flex items-center gap-1.5 text-xs whitespace-nowrap text-muted-foreground">
    {label}
    {children}
  </label>
)

/** A field that shows the current note until the person edits it. On blur it saves only a changed value. */
const useField = (live: string, save?: (value: string) => Promise<boolean>) => {
  /** `live` is the note's stored value; `saved` is the value that was last saved or is being saved. */
  const [field, setField] = useState({ live, saved: live, value: live })
  const { saved, value } = field
  if (field.live !== live) setField(value === saved ? { live, saved: live, value: live } : { ...field, live })
  const saveIfChanged = async () => {
    if (value === saved) return
    setField({ ...field, saved: value })
    // If the save fails, the text stays in the field, and is saved at the next blur.
    if (save && !(await save(value))) setField((now) => ({ ...now, saved: now.live }))
  }
  // The tab can close during typing, for instance when the agent's work opens another one. There is no blur event then.
  const saveBeforeUnmount = useEffectEvent(saveIfChanged)
  useEffect(() => () => void saveBeforeUnmount(), [])
  return {
    value,
    onChange: ({ target }: { target: { value: string } }) => setField({ ...field, value: target.value }),
    'data-saves-on-leave': true,
    onBlur: saveIfChanged,
  }
}
