import { type Completion, type CompletionRow, listId, rowId } from './use-completion'

type Props = {
  completion: Completion
  /** The row that Enter picks. */
  active?: number
  onHighlight: (index: number) => void
  onPick: (row: CompletionRow) => void
}

const reveal = (row: HTMLElement | null) => void row?.scrollIntoView({ block: 'nearest' })

/** Shown above the message box, which keeps the focus. */
export const CompletionMenu = ({ completion, active, onHighlight, onPick }: Props) => (
  <div
    id={listId(completion)}
    role="listbox"
    tabIndex={-1}
    aria-label={completion.label}
    onMouseDown={(event) => event.preventDefault()}
    className="absolute inset-x-0 bottom-full z-10 mb-2 max-h-70 scroll-py-1 overflow-y-auto rounded-xl border bg-background p-1 shadow-float"
  >
    {completion.rows.map((row, index) => (
      <div
        key={row.id}
        id={rowId(completion, index)}
        ref={index === active ? reveal : undefined}
        role="option"
        tabIndex={-1}
        aria-selected={index === active}
        aria-disabled={row.disabled}
        onMouseMove={() => index === active || onHighlight(index)}
        onMouseDown={() => row.disabled || onPick(row)}
        className="cursor-pointer rounded-lg px-3 py-1.5 aria-disabled:cursor-default aria-disabled:opacity-60 aria-selected:bg-muted"
      >
        <p className="truncate text-sm font-medium">{row.name}</p>
        <p className="truncate text-xs text-muted-foreground">{row.detail}</p>
      </div>
    ))}
  </div>
)
