import { type ReactNode, Suspense, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { BusyDot, IconButton, rovingStrip, ScrollArea, surfaceClass, useFocusReturn, XIcon } from '../kit'
import { UI } from '../texts'
import type { RailProps, RailTab, RailTabStatus } from './rail-tab'
import { RAIL_COPY } from './texts'
import { toggleTool, withTool } from './toggle-tool'

type Props = RailProps & {
  /** In the order of their buttons. The list must be constant, since each tab's hook is called in turn. */
  tabs: readonly RailTab[]
}

type OfferedTab = RailTab & RailTabStatus

/** The tools of one conversation: their buttons in the chat's header, the open ones beside the chat. */
export const Rail = ({ tabs, ...props }: Props) => {
  const [open, setOpen] = useState<readonly string[]>([])
  const offered = tabs
    // biome-ignore lint/correctness/useHookAtTopLevel: the list is constant, and so is the order of the hooks
    .map((tab) => ({ ...tab, ...tab.useStatus(props, () => setOpen((now) => withTool(now, tab.id))) }))
    .filter((tab) => tab.offered)
  const shown = open.flatMap((id) => offered.filter((tab) => tab.id === id))
  const toggle = (id: string) => setOpen(toggleTool(open, id))
  const { toolbarSlot } = props.chat
  return (
    <>
      {toolbarSlot && createPortal(<Strip {...{ offered, shown, toggle }} />, toolbarSlot)}
      {shown.length > 0 && (
        <aside aria-label={RAIL_COPY.rail} className="flex min-w-65 basis-85 flex-col gap-2">
          {shown.map((tab) => (
            <Section
              key={tab.id}
              title={tab.label}
              closeLabel={shown.length > 1 ? RAIL_COPY.closeTab(tab.label) : RAIL_COPY.close}
              onClose={() => toggle(tab.id)}
            >
              <Suspense>
                <tab.body {...props} />
              </Suspense>
            </Section>
          ))}
        </aside>
      )}
    </>
  )
}

type StripProps = { offered: OfferedTab[]; shown: OfferedTab[]; toggle: (id: string) => void }

const Strip = ({ offered, shown, toggle }: StripProps) => (
  <div
    ref={rovingStrip}
    role="tablist"
    aria-label={RAIL_COPY.tools}
    aria-multiselectable
    className="flex gap-1"
  >
    {offered.map((tab) => (
      <IconButton
        key={tab.id}
        role="tab"
        aria-selected={shown.includes(tab)}
        label={tab.lacking ?? tab.label}
        disabled={tab.lacking !== undefined}
        onClick={() => toggle(tab.id)}
        className="relative aria-selected:bg-selected aria-selected:text-foreground"
      >
        <tab.icon size={17} />
        {tab.mark === 'busy' && <BusyDot className="absolute top-1 right-1 size-1.5" />}
        {tab.mark === 'new' && (
          <span className="absolute top-1 right-1 size-1.5 rounded-full bg-accent-text" />
        )}
      </IconButton>
    ))}
  </div>
)

type SectionProps = { title: string; closeLabel: string; onClose: () => void; children: ReactNode }

const Section = ({ title, closeLabel, onClose, children }: SectionProps) => {
  const section = useRef<HTMLElement>(null)
  useFocusReturn(section)
  // In a narrow window the row of chat and rail scrolls, and a tab just opened may lie outside it.
  useLayoutEffect(() => {
    // Newer browsers answer with a promise, which is no clean-up.
    section.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [])
  return (
    <section ref={section} aria-label={title} className={surfaceClass('flex min-h-0 flex-1 flex-col')}>
      <header className="flex h-14 shrink-0 items-center justify-between pr-3 pl-4">
        <h2 className="text-sm font-semibold">{title}</h2>
        <IconButton label={closeLabel} title={UI.close} onClick={onClose}>
          <XIcon size={16} />
        </IconButton>
      </header>
      <ScrollArea label={title} className="min-h-0 flex-1 [scrollbar-gutter:stable] pr-2 pb-4 pl-4">
        {children}
      </ScrollArea>
    </section>
  )
}
