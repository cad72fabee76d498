import type { ReactNode } from 'react'

type Props = { title: string; subtitle?: string; children: ReactNode }

/** Names the conversation, with its tools at the end. The messages scroll away below it. */
export const ChatHeader = ({ title, subtitle, children }: Props) => (
  <header className="sticky top-0 z-20 flex h-14 items-center gap-3 bg-background/80 px-5 backdrop-blur-md after:pointer-events-none after:absolute after:inset-x-0 after:top-full after:h-5 after:bg-linear-to-b after:from-background/80 after:to-transparent">
    <h1 className="shrink-0 text-lg font-semibold">{title}</h1>
    <p className="min-w-0 flex-1 truncate text-xs text-muted-foreground" title={subtitle}>
      {subtitle}
    </p>
    {children}
  </header>
)
