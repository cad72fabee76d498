import { useState } from 'react'
import type { Shown } from './handoff/fold-handed-over'

/** The number of newest messages that are rendered at first, and of those added when the reader scrolls further. */
const PAGE_SIZE = 30
/** With more messages the page becomes slow, so those furthest from the reader are removed. */
const MAX_RENDERED = 200

/** The ids of the first and the last message to render. If `last` is null, new messages are rendered too. */
interface Part {
  first: string
  last: string | null
}

/** The person may have filled in a card, and its content would be lost if it were removed. */
const isCard = (message: Shown) =>
  'meta' in message && (message.meta?.kind === 'ui' || message.meta?.kind === 'app')

/** Which messages to render: the newest, or those around a reader who has scrolled back. */
export const useDrawnPart = (messages: readonly Shown[]) => {
  const [part, setPart] = useState<Part | null>(null)
  /** The id of the first rendered card. New messages do not remove the card, since the person may have filled it in. */
  const [card, setCard] = useState<string>()
  const end = messages.length
  const placeOf = (id: string) => messages.findIndex((message) => message.id === id)
  // The conversation was started over, and the messages around the reader are gone.
  if (part && placeOf(part.first) < 0) setPart(null)
  const to = (part?.last && placeOf(part.last) + 1) || end
  const cardAt = card === undefined ? -1 : placeOf(card)
  const newest = cardAt < 0 ? end - PAGE_SIZE : Math.min(end - PAGE_SIZE, cardAt)
  const from = Math.max(0, part ? placeOf(part.first) : newest, to - MAX_RENDERED)
  const firstCard = messages.slice(from, to).find(isCard)?.id
  if (firstCard !== card) setCard(firstCard)

  const showRange = (first: number, afterLast: number) => {
    const idAt = (place: number) => messages[place]?.id ?? null
    const id = idAt(first)
    if (id !== null) setPart({ first: id, last: afterLast < end ? idAt(afterLast - 1) : null })
  }
  return {
    from,
    to,
    /** The reader has scrolled back beyond the messages that were rendered at first. */
    wentBack: part !== null,
    showOlder: () => {
      const first = Math.max(0, from - PAGE_SIZE)
      showRange(first, Math.min(to, first + MAX_RENDERED))
    },
    showNewer: () => {
      const past = Math.min(end, to + PAGE_SIZE)
      showRange(Math.max(from, past - MAX_RENDERED), past)
    },
    showNewest: () => setPart(null),
    /**
     * Also renders the messages before this one, so that none have to be added above it while the view scrolls there.
     */
    showAround: (id: string) => {
      const place = placeOf(id)
      const first = Math.max(0, place - PAGE_SIZE)
      // A queued message is not in this list, but shown after the newest one.
      if (place < 0) setPart(null)
      else if (place >= to || first < from) showRange(first, Math.min(end, first + MAX_RENDERED))
    },
  }
}
