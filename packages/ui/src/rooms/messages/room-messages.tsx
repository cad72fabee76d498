import './room-messages.css'
import { type RoomMessageView, roomAiFilesNote } from '@pelmoria/contract'
import { Fragment } from 'react'
import { arrival, classes, useArrivals } from '../../kit'
import { dayText, timeText } from '../state/labels'
import { metaText } from '../state/message-view'
import { ROOM } from '../texts'
import { ApprovalLine, type Deciding } from './approval-line'
import { LinkedText } from './linked-text'
import { MessageFiles } from './message-files'
import { layOut, type Placed } from './message-layout'
import { DeleteButton, Spoken, SystemLine } from './message-parts'
import { type MessageActions, PersonMessage } from './person-message'

type Shared = Deciding & MessageActions & { compact?: boolean }

/** The stream of a room, in the order given. Those that come after it was first drawn drop in. */
export const RoomMessages = ({ messages, ...shared }: Shared & { messages: readonly RoomMessageView[] }) => {
  const stepOf = useArrivals(messages.map(({ id }) => id))
  return (
    <div data-room-messages={shared.compact ? 'compact' : 'full'}>
      {layOut(messages).map((placed) => {
        const { id, createdAt } = placed.message
        const { className, style } = arrival(stepOf(id))
        return (
          <Fragment key={id}>
            {placed.newDay && (
              <p className="pt-4 text-center text-xs text-muted-foreground">{dayText(createdAt)}</p>
            )}
            <div className={classes(placed.follows ? 'pt-1' : 'pt-4', className)} style={style}>
              <Message {...placed} {...shared} />
            </div>
          </Fragment>
        )
      })}
    </div>
  )
}

const Message = (props: Placed & Shared) => {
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

const AiAnswer = ({ message, aiFiles, me, onDelete }: Placed & Shared) => {
  const from = ROOM.aiFrom(metaText(message, 'callerName') ?? '', metaText(message, 'pcName') ?? 'PC')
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
