import type { ComponentType, ReactNode } from 'react'

type Props = { head: string; icon: ComponentType<{ size?: number; className?: string }>; children: ReactNode }

/** The frame of messages that the assistant sends unasked. */
export const NoteCard = ({ head, icon: Icon, children }: Props) => (
  <article aria-label={head} className="flex flex-col gap-2 rounded-xl border p-4">
    <header className="flex items-center gap-1.5 text-xs font-medium text-muted-foreground">
      <Icon size={14} className="shrink-0 text-accent-text" />
      {head}
    </header>
    {children}
  </article>
)
