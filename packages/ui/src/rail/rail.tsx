import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Button, classes, XIcon } from '../kit'
import { UI } from '../texts'
import type { RailProps, RailTab } from './rail-tab'
import { TABS } from './tabs'
import { toggleTool } from './toggle-tool'
import { useWorkflows } from './use-workflows'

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
        <aside aria-label={UI.rail} className="flex min-w-65 basis-85 flex-col gap-2">
          {shown.map((tab) => (
            <Section
              key={tab.id}
              title={tab.label}
              closeLabel={shown.length > 1 ? UI.railTabClose(tab.label) : UI.railClose}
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
  <div role="tablist" aria-label={UI.railTools} aria-multiselectable className="flex gap-1">
    {offered.map((tab) => {
      const lacking = tab.lacking?.(rail) ?? null
      const name = lacking ?? tab.label
      const busy = tab.busy?.(rail)
      return (
        <button
          key={tab.id}
          type="button"
          role="tab"
          aria-selected={shown.includes(tab)}
          aria-label={name}
          title={name}
          disabled={lacking !== null}
          onClick={() => toggle(tab.id)}
          className="relative grid size-8 place-items-center rounded-full text-muted-foreground transition-colors enabled:hover:bg-muted enabled:hover:text-foreground disabled:opacity-50 aria-selected:bg-selected aria-selected:text-foreground"
        >
          <tab.icon size={17} />
          {(busy || tab.marked?.(rail)) && (
            <span
              className={classes(
                'absolute top-1 right-1 size-1.5 rounded-full',
                busy ? 'animate-pulse bg-info motion-reduce:animate-none' : 'bg-accent-text',
              )}
            />
          )}
        </button>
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
    <section
      ref={section}
      aria-label={title}
      className="flex min-h-0 flex-1 flex-col rounded-2xl border border-border bg-background"
    >
      <header className="flex h-14 shrink-0 items-center justify-between pr-3 pl-4">
        <h2 className="text-sm font-semibold">{title}</h2>
        <Button
          variant="ghost"
          className="w-8 px-0"
          aria-label={closeLabel}
          title={UI.close}
          onClick={onClose}
        >
          <XIcon size={16} />
        </Button>
      </header>
      <div className="min-h-0 flex-1 [scrollbar-gutter:stable] overflow-y-auto pr-2 pb-4 pl-4">
        {children}
      </div>
    </section>
  )
}
