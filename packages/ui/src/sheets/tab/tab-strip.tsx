import { Button, IconButton, PlusIcon, rovingStrip } from '../../kit'
import { MAX_TABS, type TabRecord } from '../file/sheet-file'
import { cellKey } from '../file/tab-queries'
import { SHEET_COPY } from '../texts'

interface Props {
  tabs: TabRecord[]
  current: string
  fresh: ReadonlySet<string>
  onSelect: (name: string) => void
  onAdd: () => void
}

export const TabStrip = ({ tabs, current, fresh, onSelect, onAdd }: Props) => {
  const freshKeys = [...fresh]
  const isFresh = (name: string) => freshKeys.some((key) => key.startsWith(cellKey(name, '')))
  return (
    // As high as the window's floating chat button, which covers the right end.
    <div className="flex min-h-14 shrink-0 items-center pr-16 pl-2">
      <div
        ref={rovingStrip}
        role="tablist"
        aria-label={SHEET_COPY.tabs}
        className="flex min-w-0 gap-1 overflow-x-auto px-1 py-2"
      >
        {tabs.map(({ name }) => (
          <Button
            key={name}
            role="tab"
            variant="ghost"
            size="sm"
            aria-selected={name === current}
            onClick={() => onSelect(name)}
            className="shrink-0"
          >
            {name}
            {name !== current && isFresh(name) && (
              <span
                role="img"
                aria-label={SHEET_COPY.changed}
                className="size-1.5 rounded-full bg-accent-text"
              />
            )}
          </Button>
        ))}
      </div>
      <IconButton
        label={SHEET_COPY.addTab}
        data-repeats
        disabled={tabs.length >= MAX_TABS}
        onClick={onAdd}
        className="shrink-0"
      >
        <PlusIcon size={16} />
      </IconButton>
    </div>
  )
}
