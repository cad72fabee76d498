import type { BrowserTabState } from '@pelmoria/contract'
import type { ComponentType, ReactNode } from 'react'
import { classes, IconButton, PlusIcon, rovingStrip, tooltip, XIcon } from '../kit'
import { BROWSER_COPY } from './texts'

interface Props {
  tabs: readonly BrowserTabState[]
  /** Id of the tab in front. */
  front: string | undefined
  onSelect(id: string): void
  onClose(id: string): void
  onNew(): void
  /** Extra tabs after the browser's own. */
  moreTabs: ReactNode
  /** Extra buttons after the one for a new tab. */
  moreButtons: ReactNode
  /** Buttons at the end of the strip. */
  children: ReactNode
}

const nameOf = ({ title, url }: BrowserTabState) =>
  title || url.replace(/^https?:\/\//, '') || BROWSER_COPY.newTab

export const TabStrip = ({
  tabs,
  front,
  onSelect,
  onClose,
  onNew,
  moreTabs,
  moreButtons,
  children,
}: Props) => {
  return (
    <header className="flex h-14 shrink-0 items-center gap-1 px-3">
      <div
        ref={rovingStrip}
        role="tablist"
        aria-label={BROWSER_COPY.tabs}
        // As high as the header, so that a scrollbar comes below the tabs and does not push them up.
        className="-mx-1 flex min-w-0 gap-1 self-stretch overflow-x-auto px-1 pt-3 [scrollbar-width:thin]"
      >
        {tabs.map((tab) => (
          <StripTab
            key={tab.id}
            name={nameOf(tab)}
            hint={tab.url}
            loading={tab.loading}
            selected={tab.id === front}
            onSelect={() => onSelect(tab.id)}
            onClose={() => onClose(tab.id)}
          />
        ))}
        {moreTabs}
      </div>
      <div className="mr-auto flex shrink-0">
        <IconButton label={BROWSER_COPY.newTab} data-opens="address" data-repeats onClick={onNew}>
          <PlusIcon size={16} />
        </IconButton>
        {moreButtons}
      </div>
      {children}
    </header>
  )
}

interface TabProps {
  name: string
  icon?: ComponentType<{ size: number; className: string }>
  hint?: string
  loading?: boolean
  selected: boolean
  onSelect?(): void
  onClose?(): void
}

const keepInSight = (tab: HTMLElement | null) => {
  const strip = tab?.parentElement
  if (!tab || !strip) return
  // Scroll only the strip: `scrollIntoView` could also move the row of chat and rail.
  const [own, around] = [tab.getBoundingClientRect(), strip.getBoundingClientRect()]
  strip.scrollLeft += Math.max(0, own.right - around.right) + Math.min(0, own.left - around.left)
}

export const StripTab = ({ name, icon: Icon, hint, loading, selected, onSelect, onClose }: TabProps) => (
  <div
    ref={selected ? keepInSight : undefined}
    className={classes(
      'flex h-8 w-40 min-w-18 items-center rounded-full pr-1.5 text-sm',
      selected ? 'bg-selected font-medium' : 'text-muted-foreground hover:bg-muted',
    )}
  >
    <button
      type="button"
      role="tab"
      aria-selected={selected}
      {...tooltip(hint || name)}
      onClick={onSelect}
      className="h-full min-w-0 flex-1 truncate rounded-full pl-3 text-left"
    >
      {Icon && <Icon size={14} className="mr-1.5 inline align-[-2px]" />}
      {loading ? `… ${name}` : name}
    </button>
    {onClose && (
      <button
        type="button"
        aria-label={BROWSER_COPY.closeTab(name)}
        onClick={onClose}
        className="grid size-5 shrink-0 place-items-center rounded-full text-muted-foreground hover:bg-border hover:text-foreground"
      >
        <XIcon size={12} />
      </button>
    )}
  </div>
)
