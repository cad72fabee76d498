import type { ReactNode } from 'react'
import type { ClockIcon } from '../../kit'

type Props = { Icon: typeof ClockIcon; head: string; children: ReactNode }

/** The surface of a message that came unasked. */
export const NoteFrame = ({ Icon, head, children }: Props) => (
  <article aria-label={head} className="flex flex-col gap-2 rounded-xl border p-4">
    <header className="flex items-center gap-1.5 text-xs font-medium text-muted-foreground">
      <Icon size={14} className="shrink-0 text-accent-text" />
      {head}
    </header>
    {children}
  </article>
)
