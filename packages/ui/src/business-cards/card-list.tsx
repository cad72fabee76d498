import type { BusinessCard } from '@pelmoria/contract'
import { memo, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import { EmptyState, fieldClass, LoadingState } from '../kit'
import { cardLines } from './card-lines'
import { searchCards } from './search-cards'
import { CARDS_UI } from './texts'

/** The number of rows rendered at first, and added each time the end comes into view. */
const ROWS_STEP = 40

type OnOpen = (card: BusinessCard) => void

/** The search box and the matching cards. */
export const CardList = ({
  cards,
  failed,
  onOpen,
}: {
  cards?: BusinessCard[]
  failed: boolean
  onOpen: OnOpen
}) => {
  const [typed, setTyped] = useState('')
  const query = useDeferredValue(typed)
  const found = useMemo(() => searchCards(cards ?? [], query), [cards, query])
  return (
    <>
      <input
        type="search"
        aria-label={CARDS_UI.search}
        placeholder={CARDS_UI.search}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        className={fieldClass('w-full')}
      />
      {!cards && !failed && <LoadingState>{CARDS_UI.loading}</LoadingState>}
      {cards && found.length === 0 && (
        <EmptyState>{cards.length === 0 ? CARDS_UI.empty : CARDS_UI.noMatch}</EmptyState>
      )}
      {found.length > 0 && <Rows cards={found} query={query} onOpen={onOpen} />}
    </>
  )
}

const Rows = ({
  cards,
  query,
  onOpen,
}: {
  cards: readonly BusinessCard[]
  query: string
  onOpen: OnOpen
}) => {
  const [drawn, setDrawn] = useState({ query, count: ROWS_STEP })
  if (drawn.query !== query) setDrawn({ query, count: ROWS_STEP })
  const list = useRef<HTMLUListElement>(null)

  useEffect(() => {
    const last = list.current?.lastElementChild
    if (!last || drawn.count >= cards.length) return
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting))
        setDrawn({ ...drawn, count: drawn.count + ROWS_STEP })
    })
    observer.observe(last)
    return () => observer.disconnect()
  }, [drawn, cards])

  return (
    <ul ref={list} aria-label={CARDS_UI.title} className="-mx-2">
      {cards.slice(0, drawn.count).map((card) => (
        <Row key={card.id} card={card} onOpen={onOpen} />
      ))}
    </ul>
  )
}

const Row = memo(({ card, onOpen }: { card: BusinessCard; onOpen: OnOpen }) => {
  const { title, work, contact } = cardLines(card)
  return (
    <li className="[contain-intrinsic-size:auto_72px] [content-visibility:auto]">
      <button
        type="button"
        onClick={() => onOpen(card)}
        className="block w-full rounded-lg p-2 text-left -outline-offset-2 transition-colors hover:bg-muted"
      >
        <span className="block truncate font-medium">{title}</span>
        <span className="block truncate text-xs text-muted-foreground">{work}</span>
        <span className="block truncate text-xs text-muted-foreground">{contact}</span>
      </button>
    </li>
  )
})
