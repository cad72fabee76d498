/*
 * Shows a text or a shared document in one of two layouts, depending on whether the viewer is its
 * author. Both layouts take the same content: a chip for a document, otherwise images, files and
 * linked text. The flags from `layOut` keep a group compact, so that names and times are not
 * repeated. The callbacks come from the screen, and leaving out an optional one removes its
 * button.
 */
import type { ReactNode } from 'react'
import { Button, classes, FileTextIcon } from '../../kit'
import { timeText } from '../state/labels'
import { ROOM } from '../texts'
import { LinkedText } from './linked-text'
import { MessageFiles } from './message-files'
import { MessageImages } from './message-images'
import type { Placed } from './message-layout'
import { DeleteButton, Spoken } from './message-parts'

export interface MessageActions {
  onOpenDocument: (id: string) => void
  onRetry?: (messageId: string) => void
  /** Undefined while the room has no live connection. */
  onDelete?: (messageId: string) => void
}

/**
 * `follows` matters for the messages of others, where the first of a group carries the header.
 * `lastOfGroup` matters for the person's own, where the last carries the time.
 */
type Props = Placed & MessageActions & { me: string | null; compact?: boolean }

/** A text or a shared document. The person's own are on the right, those of others on the left. */
export const PersonMessage = (props: Props) => {
  const { message, follows, me, onOpenDocument } = props
  const { id, kind, author, body, document, createdAt, images } = message
  // Null for a message without a document. Both layouts rely on this, since `chip ??` then falls
  // back to images, files and text.
  const chip = document && <DocumentChip {...document} who={author?.name ?? ''} onOpen={onOpenDocument} />
  // The person's own message of kind `document` whose document is null has no chip, so it is shown
  // on the left with its body.
  if (author?.userId === me && (kind === 'text' || chip)) return <OwnMessage {...props} chip={chip} />

  const content = chip ?? (
    <>
      <MessageImages messageId={id} count={images} />
      <MessageFiles message={message} />
      {body && <LinkedText text={body} />}
    </>
  )
  // The first message of the group already shows avatar, name and time. The padding stands in for
  // the avatar column, so that the content stays aligned.
  if (follows) return <div className="flex flex-col gap-1 pl-11">{content}</div>
  return (
    <Spoken
      name={author?.name}
      head={
        <>
          <b className="mr-2 text-sm leading-4 font-semibold text-foreground">{author?.name}</b>
          {timeText(createdAt)}
        </>
      }
    >
      {content}
    </Spoken>
  )
}

/**
 * The delete button is left out for a document chip. It sits outside the bubble, to its left, and
 * becomes visible through the `group/message` class of the outer element, so the two must stay
 * together.
 */
const OwnMessage = ({
  message,
  lastOfGroup,
  chip,
  compact,
  onDelete,
  onRetry,
}: Props & { chip: ReactNode }) => {
  // `delivery` has three cases: `failed` shows the problem and perhaps a button to resend, another
  // set value shows that the message is being sent, and an unset one shows the time, but only at
  // the end of a group. A message that is not delivered therefore shows its state even in the
  // middle of a group.
  const { id, body, images, delivery, createdAt } = message
  return (
    <div className="group/message flex flex-col items-end gap-1">
      <div
        className={classes('relative flex flex-col items-end gap-1', compact ? 'max-w-[85%]' : 'max-w-3/4')}
      >
        {onDelete && !chip && (
          <DeleteButton onClick={() => onDelete(id)} className="absolute right-full bottom-1" />
        )}
        {chip ?? (
          <>
            <MessageImages messageId={id} count={images} mine />
            <MessageFiles message={message} mine />
            {body && (
              <div
                className={classes(
                  'max-w-full rounded-2xl bg-muted px-3.5 py-2',
                  delivery && 'text-muted-foreground',
                )}
              >
                <LinkedText text={body} />
              </div>
            )}
          </>
        )}
      </div>
      {delivery === 'failed' ? (
        <p className="flex items-center gap-2 text-xs text-danger">
          {ROOM.notSent}
          {onRetry && (
            <Button size="sm" onClick={() => onRetry(id)}>
              {ROOM.resend}
            </Button>
          )}
        </p>
      ) : (
        (delivery || lastOfGroup) && (
          <p className="text-xs text-muted-foreground">{delivery ? ROOM.sending : timeText(createdAt)}</p>
        )
      )}
    </div>
  )
}

type ChipProps = { id: string; title: string; who: string; onOpen: (id: string) => void }

/**
 * Both lines are truncated, so a long title cannot make the chip wider than its column.
 */
const DocumentChip = ({ id, title, who, onOpen }: ChipProps) => (
  <button
    type="button"
    onClick={() => onOpen(id)}
    className="flex w-fit max-w-full items-center gap-2.5 rounded-xl border px-3 py-2 text-left hover:bg-muted"
  >
    <FileTextIcon size={18} className="shrink-0 text-muted-foreground" />
    <span className="flex min-w-0 flex-col">
      <span className="truncate text-xs text-muted-foreground">{ROOM.docShared(who)}</span>
      <span className="truncate text-sm font-medium">{title}</span>
    </span>
  </button>
)
