/*
 * Draws the message list of a room. `layOut` groups the messages, marks new days and moves the
 * message with an AI answer's files into that answer. Each result becomes a `Row`, which passes it
 * to the component for its kind. Local approvals that no message refers to follow at the end as
 * cards. The callbacks travel down in one `viewer` object, whose identity helps decide which rows
 * render again.
 */
import './room-messages.css'
import { type RoomMessageView, roomAiFilesNote } from '@pelmoria/contract'
import { memo } from 'react'
import { arrival, classes, useArrivals } from '../../kit'
import { dayText, timeText } from '../state/labels'
import { metaText } from '../state/message-view'
import { ROOM } from '../texts'
import { ApprovalLine, type Deciding } from './approval-line'
import { LinkedText } from './linked-text'
import { UncopiedCard } from './local-card'
import { MessageFiles } from './message-files'
import { layOut, type Placed } from './message-layout'
import { DeleteButton, Spoken, SystemLine } from './message-parts'
import { type MessageActions, PersonMessage } from './person-message'

export type Viewer = Deciding &
  MessageActions & {
    compact?: boolean
  }

type Props = {
  messages: readonly RoomMessageView[]
  /** A new object renders every message again, so memoise it. */
  viewer: Viewer
}

/** A room's messages in the given order. Those that arrive after the first render are animated. */
export const RoomMessages = memo(({ messages, viewer }: Props) => {
  const stepOf = useArrivals(messages.map(({ id }) => id))
  // An approval can be known locally and also be copied into the room as a message, whose
  // `localId` then holds the local id. Such an approval is left out below, so that it does not
  // appear twice.
  const copied = new Set(messages.map(({ approval }) => approval?.localId))
  const uncopied = [...viewer.local.values()].filter(({ id }) => !copied.has(id))
  return (
    <div data-room-messages={viewer.compact ? 'compact' : 'full'}>
      {layOut(messages).map((placed) => {
        const { id, createdAt } = placed.message
        // Passed to the row as finished text, so the row's comparison notices when the wording
        // changes.
        const day = placed.newDay ? dayText(createdAt) : null
        return <Row key={id} placed={placed} day={day} step={stepOf(id)} viewer={viewer} />
      })}
      {uncopied.map((approval) => (
        <UncopiedCard
          key={approval.id}
          approval={approval}
          onLocal={viewer.onLocal}
          onRefused={viewer.onRefused}
        />
      ))}
    </div>
  )
})

/**
 * `viewer` is compared by identity because it holds functions, which `JSON.stringify` leaves out.
 * The other props are compared as JSON. For example, when a new message continues a group,
 * `lastOfGroup` of the message before it turns from true to false, so that row renders again while
 * the earlier ones stay as they are.
 */
type RowProps = { placed: Placed; day: string | null; step: number | null; viewer: Viewer }

/** Compared by content, since every new message replaces the objects of all others. */
const Row = memo(
  ({ placed, day, step, viewer }: RowProps) => {
    const { className, style } = arrival(step)
    return (
      <>
        {day && <p className="pt-4 text-center text-xs text-muted-foreground">{day}</p>}
        <div className={classes(placed.follows ? 'pt-1' : 'pt-4', className)} style={style}>
          <Message {...placed} {...viewer} />
        </div>
      </>
    )
  },
  ({ viewer, ...before }, { viewer: next, ...after }) =>
    viewer === next && JSON.stringify(before) === JSON.stringify(after),
)

/**
 * Has no default case: a new message kind needs its own case here, or nothing is drawn for it.
 */
const Message = (props: Placed & Viewer) => {
  switch (props.message.kind) {
    case 'text':
    case 'document':
      return <PersonMessage {...props} />
    case 'system':
      return <SystemLine>{props.message.body}</SystemLine>
    case 'approval':
      return <ApprovalLine {...props} />
    case 'ai':
      return <AiAnswer {...props} />
  }
}

/**
 * The files belong to a separate message, so the delete button passes the id of `aiFiles` and
 * leaves the answer in place. Only the author of that message gets the button, and only while
 * `onDelete` is given.
 */
const AiAnswer = ({ message, aiFiles, me, onDelete }: Placed & Viewer) => {
  const from = ROOM.aiFrom(metaText(message, 'callerName') ?? '', metaText(message, 'pcName') ?? 'PC')
  // The note is read from the body of the files message, which is not shown itself. With a note
  // but no files, the count is left out and the note still appears.
  const note = aiFiles && roomAiFilesNote(aiFiles.body)?.note
  return (
    <Spoken ai head={`${from} · ${timeText(message.createdAt)}`}>
      <LinkedText text={message.body} />
      {aiFiles && (
        <div className="group/message flex flex-col gap-1 text-xs text-muted-foreground">
          <p className="flex min-h-7 items-center gap-1">
            {aiFiles.files?.length ? ROOM.aiFiles(aiFiles.files.length) : null}
            {onDelete && aiFiles.author?.userId === me && (
              <DeleteButton label={ROOM.aiFilesDelete} onClick={() => onDelete(aiFiles.id)} />
            )}
          </p>
          <div className="text-foreground empty:hidden">
            <MessageFiles message={aiFiles} />
          </div>
          {note && <p>{note}</p>}
        </div>
      )}
    </Spoken>
  )
}
