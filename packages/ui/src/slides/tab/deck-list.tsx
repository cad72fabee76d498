import type { DeckList as Decks, DeckView, SlideFormat } from '@pelmoria/contract'
import { useRef, useState } from 'react'
import { Button, classes, EmptyState, PlusIcon, tooltip, UndoBar } from '../../kit'
import { DeckCard } from '../cards/deck-card'
import { RemoteFirst } from '../cards/first-slide'
import { TOUCH_COPY } from '../device/texts'
import { NEW_DECK_COPY } from '../new-deck/texts'
import { type DeckActionHost, deckActions } from './deck-actions'
import { SLIDES_COPY as COPY } from './texts'
import type { ListMemory } from './use-list-memory'

const CARD_W = 232

type Props = DeckActionHost &
  Pick<Decks, 'decks' | 'canvas'> & {
    memory: ListMemory
    remote: boolean
    canEdit: boolean
    dialogOpen: boolean
    /** Absent where no deck can be started. */
    onNewDeck?: () => void
    onOpen: (deck: string) => void
    onExport?: (deck: string, format: SlideFormat) => void
  }

export const DeckList = (props: Props) => {
  const { client, sessionKey, decks, canvas, remote, canEdit, onOpen, onExport } = props
  const { removed, setRemoved, importing, setImporting, tokensAt } = props.memory
  const actions = deckActions(props)
  const [renaming, setRenaming] = useState<string>()
  const shown = useSteadyOrder(decks, renaming)
  // The decks being copied, for which a second press does nothing: over a slow connection to another PC, copying takes
  // seconds.
  const copying = useRef(new Set<string>())
  const copy = async (deck: string) => {
    if (copying.current.has(deck)) return
    copying.current.add(deck)
    await actions.copy(deck)
    copying.current.delete(deck)
  }
  const importAll = async () => {
    setImporting(true)
    await actions.importAll(canvas)
    setImporting(false)
  }
  const column = remote ? `minmax(min(${CARD_W}px, 50% - 8px), 1fr)` : `${CARD_W}px`

  return (
    <>
      <div data-near-root className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-4 pt-2 pb-16">
        {canvas.length > 0 && (
          <div className="flex flex-wrap items-center gap-2 rounded-xl bg-muted p-3">
            <p className="min-w-48 flex-1 text-xs text-muted-foreground">
              {remote ? COPY.importPc(canvas.length) : COPY.importHint}
            </p>
            {!remote && (
              <Button variant="primary" size="sm" loading={importing && COPY.importing} onClick={importAll}>
                {COPY.importOffer(canvas.length)}
              </Button>
            )}
          </div>
        )}
        <ul
          aria-label={COPY.decks}
          className="grid gap-x-2.5 gap-y-4"
          style={{ gridTemplateColumns: `repeat(auto-fill, ${column})` }}
        >
          <NewDeckCard {...props} />
          {shown.map((deck) => (
            <DeckCard
              key={deck.name}
              deck={deck}
              picture={
                deck.firstName && (
                  <RemoteFirst
                    client={client}
                    sessionKey={sessionKey}
                    deck={deck}
                    first={deck.firstName}
                    tokensAt={tokensAt}
                  />
                )
              }
              remote={remote}
              canEdit={canEdit}
              renaming={deck.name === renaming}
              onRenaming={(on) => setRenaming(on ? deck.name : undefined)}
              onOpen={() => onOpen(deck.name)}
              onRename={(title) => actions.rename(deck.name, title)}
              onCopy={() => copy(deck.name)}
              onRemove={() => actions.remove(deck, setRemoved)}
              onExport={onExport && ((format) => onExport(deck.name, format))}
            />
          ))}
        </ul>
        {decks.length === 0 && (
          <EmptyState>
            {COPY.empty}
            <span className="mt-1 block text-xs">{COPY.emptyHint}</span>
          </EmptyState>
        )}
      </div>
      {removed && (
        <UndoBar
          onUndo={async () => {
            setRemoved(undefined)
            if (!(await actions.restore(removed.trashed))) setRemoved(removed) // for another try
          }}
        >
          {COPY.removed(removed.title)}
        </UndoBar>
      )}
    </>
  )
}

/** Keeps the decks in their order while a title is being edited: a field that moves in the list loses its caret. */
const useSteadyOrder = (decks: DeckView[], editedName?: string) => {
  const places = useRef<string[]>([])
  if (!decks.some(({ name }) => name === editedName)) {
    places.current = decks.map(({ name }) => name)
    return decks
  }
  const place = ({ name }: DeckView) => places.current.indexOf(name)
  return [...decks].sort((a, b) => place(a) - place(b))
}

const NewDeckCard = ({ remote, canEdit, dialogOpen, onNewDeck }: Props) => {
  if (!onNewDeck && !remote) return null
  const note = !onNewDeck && (canEdit ? TOUCH_COPY.pcOnly : TOUCH_COPY.editUpdate)
  return (
    <li>
      <button
        type="button"
        {...(note
          ? { disabled: true, 'aria-label': `${NEW_DECK_COPY.open} · ${note}` }
          : { ...tooltip(NEW_DECK_COPY.openHint), 'data-new-deck-toggle': '', 'aria-expanded': dialogOpen })}
        onClick={onNewDeck}
        className={classes(
          'flex aspect-[232/182] w-full flex-col items-center justify-center gap-1.5 rounded-xl border border-dashed border-muted-foreground/50 p-3 text-sm font-medium text-muted-foreground transition-colors',
          !note && 'hover:bg-muted hover:text-foreground aria-expanded:bg-muted',
        )}
      >
        <PlusIcon size={20} />
        {NEW_DECK_COPY.open}
        {note && <span className="text-xs font-normal">{note}</span>}
      </button>
    </li>
  )
}
