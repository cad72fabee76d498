import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { TABS } from '../app/rail-tabs'
import { BusyDot, IconButton, surfaceClass, XIcon } from '../kit'
import { UI } from '../texts'
import type { RailProps, RailTab } from './rail-tab'
import { RAIL_COPY } from './texts'
import { useWorkflows } from './todos/use-workflows'
import { toggleTool } from './toggle-tool'

/** The tools of one conversation: their buttons in the chat's header, the open ones beside the chat. */
export const Rail = (props: RailProps) => {
  const [open, setOpen] = useState<readonly string[]>([])
  const offered = TABS.filter((tab) => tab.offered(props))
  const shown = open.flatMap((id) => offered.filter((tab) => tab.id === id))
  const toggle = (id: string) => setOpen(toggleTool(open, id))
  useWorkflows(props.chat, () => setOpen((now) => (now.includes('todos') ? now : toggleTool(now, 'todos'))))
  const { toolbarSlot } = props.chat
  return (
    <>
      {toolbarSlot && createPortal(<Strip {...{ offered, shown, toggle, rail: props }} />, toolbarSlot)}
      {shown.length > 0 && (
        <aside aria-label={RAIL_COPY.rail} className="flex min-w-65 basis-85 flex-col gap-2">
          {shown.map((tab) => (
            <Section
              key={tab.id}
              title={tab.label}
              closeLabel={shown.length > 1 ? RAIL_COPY.closeTab(tab.label) : RAIL_COPY.close}
              onClose={() => toggle(tab.id)}
            >
              <tab.body {...props} />
            </Section>
          ))}
        </aside>
      )}
    </>
  )
}

type StripProps = {
  offered: RailTab[]
  shown: RailTab[]
  toggle: (id: string) => void
  rail: RailProps
}

const Strip = ({ offered, shown, toggle, rail }: StripProps) => (
  <div role="tablist" aria-label={RAIL_COPY.tools} aria-multiselectable className="flex gap-1">
    {offered.map((tab) => {
      const lacking = tab.lacking?.(rail) ?? null
      return (
        <IconButton
          key={tab.id}
          role="tab"
          aria-selected={shown.includes(tab)}
          label={lacking ?? tab.label}
          disabled={lacking !== null}
          onClick={() => toggle(tab.id)}
          className="relative aria-selected:bg-selected aria-selected:text-foreground"
        >
          <tab.icon size={17} />
          {tab.busy?.(rail) ? (
            <BusyDot className="absolute top-1 right-1 size-1.5" />
          ) : (
            tab.marked?.(rail) && (
              <span className="absolute top-1 right-1 size-1.5 rounded-full bg-accent-text" />
            )
          )}
        </IconButton>
      )
    })}
  </div>
)

type SectionProps = { title: string; closeLabel: string; onClose: () => void; children: ReactNode }

const Section = ({ title, closeLabel, onClose, children }: SectionProps) => {
  const section = useRef<HTMLElement>(null)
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
      <div className="min-h-0 flex-1 [scrollbar-gutter:stable] overflow-y-auto pr-2 pb-4 pl-4">
        {children}
      </div>
    </section>
  )
}
