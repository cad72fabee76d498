import {
  type EngineClient,
  formatMeetingClock,
  MAX_NOTE_CHARS,
  type MeetingNoteView,
  type MeetingView,
} from '@pelmoria/contract'
import { useEffect, useRef, useState } from 'react'
import { useChange } from '../../client/use-change'
import {
  Badge,
  Button,
  caretToEnd,
  classes,
  fieldClass,
  IconButton,
  isFieldRequested,
  Notice,
  UNDO_MS,
  UndoBar,
  useComposition,
  useTemporary,
  XIcon,
} from '../../kit'
import { draftKeyOf, useKeptState } from '../../unsaved'
import { errorText } from '../error-texts'
import { clientFor } from '../recorder/owners'
import { NOTE_COPY, NOTES_COPY } from '../texts'
import { noteFieldId } from './note-field-id'
import { sendKeys } from './send-keys'

const QUIET = 'text-sm text-muted-foreground'

type Props = {
  client: EngineClient
  meeting: MeetingView
  /** Returns the current second while the meeting records. */
  clock?: () => number
  onChange: (meeting: MeetingView) => void
}

/** The notes column. A different meeting remounts it. */
export const MeetingNotes = ({
  client,
  meeting,
  ...rest
}: Omit<Props, 'meeting'> & { meeting?: MeetingView }) => (
  <section
    aria-label={NOTES_COPY.title}
    className={classes(
      'flex shrink-0 flex-col gap-3 p-5 @4xl:w-64 @4xl:overflow-y-auto @4xl:border-l @4xl:p-4 @6xl:w-80',
      // Without room for a column, the notes stand below the minutes, or on top during a recording.
      rest.clock ? '@max-4xl:order-first @max-4xl:border-b' : '@max-4xl:border-t',
    )}
  >
    <h2 className="text-sm font-semibold">
      {NOTES_COPY.title}{' '}
      <span className="font-normal text-muted-foreground">{meeting?.notes?.length || ''}</span>
    </h2>
    {meeting ? (
      <Notes {...rest} client={clientFor(meeting.id, client)} meeting={meeting} />
    ) : (
      <p className={QUIET}>{NOTES_COPY.noMeeting}</p>
    )}
  </section>
)

const Notes = (props: Props) => {
  const { client, meeting, onChange } = props
  const { id, status, notes = [] } = meeting
  const [problem, setProblem] = useState<string | null>(null)
  const { change } = useChange(setProblem, errorText)
  const [removed, setRemoved] = useTemporary<MeetingNoteView>(UNDO_MS)
  const remove = (note: MeetingNoteView) =>
    change(async () => {
      onChange((await client.call('meeting.removeNote', { id, noteId: note.id })).meeting)
      setRemoved(note)
    })
  const restoreNote = ({ text, at }: MeetingNoteView) =>
    change(async () => {
      onChange((await client.call('meeting.addNote', { id, text, at })).meeting)
      setRemoved(undefined)
    })
  return (
    <>
      <NoteInput {...props} />
      {notes.length === 0 && <p className={QUIET}>{NOTES_COPY.empty}</p>}
      {notes.length > 0 && status !== 'done' && (
        <p className="text-xs text-muted-foreground">{NOTES_COPY.pending}</p>
      )}
      <ul className="flex flex-col gap-2 empty:hidden">
        {notes.map((note) => (
          <Note key={note.id} {...note} onRemove={() => remove(note)} />
        ))}
      </ul>
      {problem && <Notice tone="failed">{problem}</Notice>}
      {removed && (
        <div className="sticky bottom-0 z-10 h-14">
          <UndoBar onUndo={() => restoreNote(removed)}>{NOTES_COPY.removed}</UndoBar>
        </div>
      )}
    </>
  )
}

interface NoteDraft {
  text: string
  moment?: number
}

const EMPTY: NoteDraft = { text: '' }

/** During a recording, a note gets the time at which its first letter was typed. */
const NoteInput = ({ client, meeting, clock, onChange }: Props) => {
  const [draft, setDraft] = useKeptState(`${draftKeyOf(client, meeting.id)}:note`, EMPTY)
  const [problem, setProblem] = useState<string | null>(null)
  const { busy, change } = useChange(setProblem, errorText)
  const { afterComposition, compositionProps } = useComposition()
  const text = draft.text.trim()
  const type = (next: string) =>
    setDraft(({ moment }) => ({ text: next, moment: next.trim() ? (moment ?? clock?.()) : undefined }))
  const field = useRef<HTMLTextAreaElement>(null)
  const save = () => {
    if (!text) return
    field.current?.focus() // for the next note: a tap on the button has closed a phone's keyboard
    change(async () => {
      const at = draft.moment ?? clock?.() ?? meeting.durationSec
      onChange((await client.call('meeting.addNote', { id: meeting.id, text, at })).meeting)
      // Text that was typed during the save stays as the next note.
      afterComposition(() =>
        setDraft((now) => {
          const rest = now.text.startsWith(draft.text) ? now.text.slice(draft.text.length) : now.text
          return { text: rest, moment: rest.trim() ? clock?.() : undefined }
        }),
      )
    })
  }
  useEffect(() => {
    caretToEnd(field.current)
    // The person pressed "메모" on the recording bar, so they want to write.
    if (isFieldRequested()) field.current?.focus()
  }, [])
  const [discarded, setDiscarded] = useTemporary<NoteDraft>(UNDO_MS)
  const discardDraft = () => {
    if (text) setDiscarded(draft)
    setDraft(EMPTY)
  }
  const takeBack = () => {
    setDraft(discarded ?? EMPTY)
    setDiscarded(undefined)
  }
  const liveHint = draft.moment === undefined ? NOTE_COPY.live : NOTE_COPY.at(draft.moment)
  return (
    <div className="relative flex flex-col gap-2">
      <textarea
        {...compositionProps}
        ref={field}
        id={noteFieldId(meeting.id)}
        aria-label={NOTE_COPY.label}
        placeholder={NOTE_COPY.placeholder}
        rows={3}
        maxLength={MAX_NOTE_CHARS}
        value={draft.text}
        onChange={({ target }) => type(target.value)}
        onKeyDown={sendKeys(save, discardDraft)}
        className={fieldClass(clock ? 'resize-none not-focus:border-danger/40' : 'resize-none')}
      />
      <div className="flex items-center gap-2">
        <p className="min-w-0 flex-1 text-xs text-muted-foreground">{clock ? liveHint : NOTE_COPY.after}</p>
        <Button size="sm" className="shrink-0" disabled={!text || busy} onClick={save}>
          {NOTE_COPY.save}
        </Button>
      </div>
      {problem && <Notice tone="failed">{problem}</Notice>}
      {discarded && !draft.text && <UndoBar onUndo={takeBack}>{NOTES_COPY.removed}</UndoBar>}
    </div>
  )
}

const Note = ({ at, text, context, onRemove }: MeetingNoteView & { onRemove: () => void }) => (
  <li className="group flex flex-col gap-1 rounded-xl border px-3 pt-2 pb-3 text-sm wrap-anywhere">
    <div className="flex items-center justify-between">
      <Badge tone="quiet" className="tabular-nums">
        {formatMeetingClock(at)}
      </Badge>
      <IconButton
        size="sm"
        label={NOTES_COPY.remove(at)}
        onClick={onRemove}
        className="-mr-1.5 opacity-0 group-hover:opacity-100 focus-visible:opacity-100 pointer-coarse:opacity-100"
      >
        <XIcon size={14} />
      </IconButton>
    </div>
    <p className="whitespace-pre-wrap">{text}</p>
    {context.length > 0 && (
      <div className="mt-1 flex flex-col gap-1 border-t pt-2 text-xs text-muted-foreground">
        <p className="font-medium">{NOTES_COPY.said}</p>
        {context.map((line) => (
          <p key={`${line.start}:${line.speaker}`}>
            <span className="tabular-nums">{formatMeetingClock(line.start)}</span>{' '}
            <b className="font-semibold text-foreground">{line.speaker}</b> {line.text}
          </p>
        ))}
      </div>
    )}
  </li>
)
