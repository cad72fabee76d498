import type { ReactNode } from 'react'
import { classes } from '../../kit'
import { ROOM } from '../texts'

type TextProps = { title: string; sub?: string | null; time?: string | null; isUnread?: boolean }

const RowText = ({ title, sub, time, isUnread }: TextProps) => (
  <span className="flex min-w-0 flex-1 flex-col text-left">
    <span className="flex items-baseline gap-2">
      <span className={classes('flex-1 truncate text-sm', isUnread ? 'font-semibold' : 'font-medium')}>
        {title}
      </span>
      <span className={classes('text-xs', isUnread ? 'text-accent-text' : 'text-muted-foreground')}>
        {time}
      </span>
    </span>
    {(sub || isUnread) && (
      <span className="flex min-h-4 items-center gap-2">
        <span className="flex-1 truncate text-xs text-muted-foreground">{sub}</span>
        {isUnread && (
          <span role="img" aria-label={ROOM.newMessage} className="size-2 rounded-full bg-accent-text" />
        )}
      </span>
    )}
  </span>
)

type Props = TextProps & { mark: ReactNode; current?: boolean; onOpen: () => void }

/** A room, a teammate or a document in a list. */
export const RoomRow = ({ mark, current, onOpen, ...text }: Props) => (
  <button
    type="button"
    aria-current={current ? 'page' : undefined}
    data-opens="room"
    onClick={onOpen}
    className="flex min-h-12 w-full items-center gap-3 rounded-xl px-3 -outline-offset-2 hover:bg-muted aria-[current=page]:bg-selected"
  >
    {mark}
    <RowText {...text} />
  </button>
)

export const ListHeading = ({ action, children }: { action?: ReactNode; children: string }) => (
  <div className="flex h-8 items-center justify-between pr-1 pl-3">
    <h3 className="text-xs font-medium text-muted-foreground">{children}</h3>
    {action}
  </div>
)

export const ListHint = ({ children }: { children: string }) => (
  <p className="px-3 py-2 text-sm text-muted-foreground">{children}</p>
)
