import type { ReactNode } from 'react'
import {
  ArrowLeftIcon,
  EllipsisIcon,
  IconButton,
  Menu,
  MenuItem,
  PlusIcon,
  Spinner,
  tooltip,
  UndoBar,
  usePopup,
} from '../../kit'
import { EDITOR_COPY } from './texts'

interface DeckProps {
  /** The deck's title. */
  deck: string
  onClose(): void
  onNewDeck?(): void
}

interface BarProps extends DeckProps {
  count: number
  /** `fold` is before the title, `tools` are after it, and `children` are at the far end. */
  fold?: ReactNode
  tools?: ReactNode
  children?: ReactNode
}

export const EditorBar = ({ deck, count, fold, tools, children, onClose, onNewDeck }: BarProps) => {
  const title = EDITOR_COPY.title(deck, count)
  return (
    <div className="flex shrink-0 flex-wrap items-center gap-x-2 gap-y-1 border-b px-2 py-1.5">
      <div className="flex min-h-8 max-w-fit min-w-0 flex-[999_1_10rem] items-center">
        <IconButton size="sm" label={EDITOR_COPY.back} onClick={onClose}>
          <ArrowLeftIcon size={16} />
        </IconButton>
        {fold}
        <h3 {...tooltip(title)} className="truncate px-1 text-sm font-semibold">
          {title}
        </h3>
      </div>
      {tools && <div className="flex items-center gap-1">{tools}</div>}
      <div className="flex grow flex-wrap items-center justify-end gap-1">
        {children}
        {onNewDeck && <DeckMenu onNewDeck={onNewDeck} />}
      </div>
    </div>
  )
}

const DeckMenu = ({ onNewDeck }: { onNewDeck(): void }) => {
  const popup = usePopup('menu')
  return (
    <>
      <IconButton {...popup.button} size="sm" label={EDITOR_COPY.deckMenu} data-new-deck-toggle>
        <EllipsisIcon size={16} />
      </IconButton>
      <Menu popup={popup} label={EDITOR_COPY.deckMenu}>
        <MenuItem icon={<PlusIcon size={16} />} onClick={onNewDeck} data-new-deck-toggle>
          {EDITOR_COPY.newDeck}
        </MenuItem>
      </Menu>
    </>
  )
}

type EmptyProps = DeckProps & {
  busy?: boolean
  /** Restores the deck's only slide, which was just removed. */
  onRestore?: () => void
}

/** An open deck that has no slide yet, or none any more. */
export const EmptyDeck = ({ busy, onRestore, ...deck }: EmptyProps) => (
  <div className="relative flex min-h-0 flex-1 flex-col">
    <EditorBar {...deck} count={0} />
    <div className="flex flex-1 flex-col items-center justify-center gap-2 p-6 text-center text-sm">
      <Spinner className="text-muted-foreground" />
      <p role="status" className="font-medium">
        {EDITOR_COPY.waiting}
      </p>
      <p className="max-w-72 text-xs text-muted-foreground">{EDITOR_COPY.waitingHint}</p>
    </div>
    {onRestore && (
      <UndoBar disabled={busy} onUndo={onRestore}>
        {EDITOR_COPY.removed(1)}
      </UndoBar>
    )}
  </div>
)
