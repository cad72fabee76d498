import type { ComponentProps, ReactNode } from 'react'
import { ScrollArea } from './scroll-area'
import { surfaceClass } from './surfaces'

type HeadProps = {
  title: string
  lead: string
  /** Stands beside the title. */
  badge?: ReactNode
}

/** The title and the purpose of a screen. */
export const PageHead = ({ title, lead, badge }: HeadProps) => (
  <header className="min-w-0">
    <div className="flex items-center gap-2">
      <h1 className="text-xl font-semibold">{title}</h1>
      {badge}
    </div>
    <p className="mt-1 text-sm text-muted-foreground">{lead}</p>
  </header>
)

/** A screen with a single column, which starts with a `PageHead`. */
export const ColumnPage = ({ label, children, ...rest }: ComponentProps<'div'> & { label: string }) => (
  <div {...rest} className={surfaceClass('flex min-w-0 flex-1 overflow-hidden')}>
    <ScrollArea label={label} className="min-w-0 flex-1 [scrollbar-gutter:stable]">
      <div className="mx-auto flex max-w-192 flex-col gap-5 p-6 wrap-anywhere md:pt-10">{children}</div>
    </ScrollArea>
  </div>
)
