import { classes, IconButton, PlusIcon, rovingStrip, XIcon } from '../kit'
import { TERMINAL_TAB_COPY as COPY } from './texts'
import type { Shells } from './use-shells'

/** Centres the active tab in a row that is too long for the rail, so that its neighbours can be reached too. */
const centreTab = (tab: HTMLElement | null) => {
  const row = tab?.parentElement
  if (tab && row) row.scrollLeft = tab.offsetLeft + (tab.offsetWidth - row.clientWidth) / 2
}

export const ShellTabs = ({ slots, slot, show, close, canAdd, add, focus }: Shells) => {
  return (
    <div className="flex min-w-0 flex-1 items-center">
      <div
        ref={rovingStrip}
        role="tablist"
        aria-label={COPY.tabs}
        className="relative flex gap-1 overflow-x-auto p-1 [scrollbar-width:none]"
      >
        {slots.map((one, index) => (
          <div
            key={one}
            ref={one === slot ? centreTab : undefined}
            className={classes(
              'flex shrink-0 items-center rounded-full',
              one === slot ? 'bg-selected' : 'text-muted-foreground hover:bg-muted',
            )}
          >
            <button
              type="button"
              role="tab"
              aria-selected={one === slot}
              data-opens="terminal"
              onClick={() => {
                show(one)
                focus()
              }}
              className="h-7 rounded-full px-3 text-xs font-medium not-only:pr-0"
            >
              {COPY.tab(index + 1)}
            </button>
            {slots.length > 1 && (
              <IconButton size="sm" label={COPY.closeTab(index + 1)} onClick={() => close(one)}>
                <XIcon size={12} />
              </IconButton>
            )}
          </div>
        ))}
      </div>
      {canAdd && (
        <IconButton size="sm" label={COPY.add} data-opens="terminal" onClick={add} className="shrink-0">
          <PlusIcon size={14} />
        </IconButton>
      )}
    </div>
  )
}
