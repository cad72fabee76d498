import type { ReactNode } from 'react'
import { tooltip } from '../kit'

type Props = {
  /** Stands in front of the name. */
  before?: ReactNode
  title: string
  subtitle?: string
  children: ReactNode
}

/**
 * Names the conversation, with its tools at the end. The messages scroll away below it. Its margins for scrolling undo
 * the padding that keeps a message clear of it, or the chat would scroll whenever a tool gets the focus.
 */
export const ChatHeader = ({ before, title, subtitle, children }: Props) => (
  <header className="**:-scroll-mt-20 sticky top-0 z-20 flex h-14 items-center gap-3 bg-background/80 px-5 backdrop-blur-md after:pointer-events-none after:absolute after:inset-x-0 after:top-full after:h-5 after:bg-linear-to-b after:from-background/80 after:to-transparent">
    {before}
    <h1 className="max-w-2/3 shrink-0 truncate text-lg font-semibold" {...tooltip(title)}>
      {title}
    </h1>
    <p className="min-w-0 flex-1 truncate text-xs text-muted-foreground" {...tooltip(subtitle)}>
      {subtitle}
    </p>
    {children}
  </header>
)
