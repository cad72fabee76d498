// Small components that the map, the list and the rail's tab share.
import type { OfficeRoom } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { ChevronRightIcon, classes } from '../kit'
import { roomDot } from './labels'

export const RoomDot = ({ state }: Pick<OfficeRoom, 'state'>) => (
  <span className={classes('size-2 shrink-0 rounded-full', roomDot(state))} />
)

type LineProps = Pick<OfficeRoom, 'state'> & { name: string; className?: string; children?: ReactNode }

/** A room's state mark and name, with the children at the end of the line. */
export const RoomLine = ({ state, name, className, children }: LineProps) => (
  <div
    className={classes(
      'flex h-8 items-center gap-2 text-sm',
      state === 'off' && 'text-muted-foreground',
      className,
    )}
  >
    <RoomDot state={state} />
    <span className="min-w-0 flex-1 truncate">{name}</span>
    <span className="shrink-0 text-xs font-normal text-muted-foreground">{children}</span>
  </div>
)

type WaitingProps = { heading: string; line: string | null; onOpen: () => void }

/** Opens a conversation that waits for an approval. */
export const WaitingButton = ({ heading, line, onOpen }: WaitingProps) => (
  <button
    type="button"
    onClick={onOpen}
    className="flex items-center gap-2 rounded-xl border border-warning/30 bg-warning/10 p-3 text-left text-sm text-warning transition-colors hover:border-warning"
  >
    <span className="min-w-0 flex-1">
      <span className="block truncate font-semibold">{heading}</span>
      {line && <span className="block truncate">{line}</span>}
    </span>
    <ChevronRightIcon size={16} className="shrink-0" />
  </button>
)
