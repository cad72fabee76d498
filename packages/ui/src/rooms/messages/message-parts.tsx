import type { ReactNode } from 'react'
import { Button, classes } from '../../kit'
import { Avatar } from '../marks'
import { ROOM } from '../texts'

type Props = { name?: string; ai?: boolean; head: ReactNode; children: ReactNode }

/** A message on the left: the speaker, a small header and the content below. */
export const Spoken = ({ name = '', ai, head, children }: Props) => (
  <div className="flex gap-3">
    <Avatar name={name} ai={ai} />
    <div className="flex min-w-0 flex-1 flex-col gap-1">
      <p className="text-xs text-muted-foreground">{head}</p>
      {children}
    </div>
  </div>
)

export const SystemLine = ({ children }: { children: string }) => (
  <p className="mx-auto w-fit max-w-full rounded-2xl bg-muted px-3 py-1 text-center text-xs text-muted-foreground">
    {children}
  </p>
)

type DeleteProps = { label?: string; className?: string; onClick: () => void }

/** Visible while its message is hovered or the button is focused, and always on touch screens. */
export const DeleteButton = ({ label, className, onClick }: DeleteProps) => (
  <Button
    variant="ghost"
    size="sm"
    aria-label={label}
    onClick={onClick}
    className={classes(
      'opacity-0 group-hover/message:opacity-100 focus-visible:opacity-100 pointer-coarse:opacity-100',
      className,
    )}
  >
    {ROOM.deleteMessage}
  </Button>
)
