import type { ReactNode } from 'react'
import { tooltip } from '../kit'

type Props = {
  /** Stands in front of the name. */
  lead?: ReactNode
  title: string
  subtitle?: string
  /** In a narrow chat they get a line of their own. */
  tools?: ReactNode
  /** Stands at the end of the first line. */
  children?: ReactNode
}

/** Names the conversation, with its tools at the end. The messages scroll away below it. */
export const ChatHeader = ({ lead, title, subtitle, tools, children }: Props) => (
  <header className="relative flex min-h-14 flex-wrap items-center gap-x-3 gap-y-1 bg-background/80 px-5 py-3 backdrop-blur-md after:pointer-events-none after:absolute after:inset-x-0 after:top-full after:h-5 after:bg-linear-to-b after:from-background/80 after:to-transparent">
    {lead}
    <h1 className="max-w-1/2 shrink-0 truncate text-lg/8 font-semibold" {...tooltip(title)}>
      {title}
    </h1>
    <p className="min-w-0 flex-1 truncate text-xs text-muted-foreground" {...tooltip(subtitle)}>
      {subtitle}
    </p>
    {tools && (
      <div className="flex flex-wrap items-center gap-1 @max-xl:order-last @max-xl:-mx-2 @max-xl:-mb-2 @max-xl:grow @max-xl:basis-full">
        {tools}
      </div>
    )}
    {children}
  </header>
)
