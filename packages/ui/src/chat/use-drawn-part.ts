import { useState } from 'react'
import type { Shown } from './handoff/fold-handed-over'

/** So many of the newest messages are drawn at first, and so many more whenever the reader goes further. */
const AT_ONCE = 30
/** With more the page grows slow, so those furthest from the reader go. */
const MOST = 200

/** The ids of the first and the last message to draw. Without a last one all that come are drawn. */
interface Part {
  first: string
  last: string | null
}

/** The person may have filled it in, which would be lost if it went. */
const isCard = (message: Shown) =>
  'meta' in message && (message.meta?.kind === 'ui' || message.meta?.kind === 'app')

/** Which messages to draw: the newest, or those around the reader who has gone further back. */
export const useDrawnPart = (messages: readonly Shown[]) => {
  const [part, setPart] = useState<Part | null>(null)
  /** The first card that is drawn. New messages push out only what stands before it. */
  const [card, setCard] = useState<string>()
  const end = messages.length
  const placeOf = (id: string) => messages.findIndex((message) => message.id === id)
  // Of a conversation that has started over since, nothing is left to stay at.
  if (part && placeOf(part.first) < 0) setPart(null)
  const to = (part?.last && placeOf(part.last) + 1) || end
  const cardAt = card === undefined ? -1 : placeOf(card)
  const newest = cardAt < 0 ? end - AT_ONCE : Math.min(end - AT_ONCE, cardAt)
  const from = Math.max(0, part ? placeOf(part.first) : newest, to - MOST)
  const firstCard = messages.slice(from, to).find(isCard)?.id
  if (firstCard !== card) setCard(firstCard)

  const draw = (first: number, past: number) => {
    const idAt = (place: number) => messages[place]?.id ?? null
    const id = idAt(first)
    if (id !== null) setPart({ first: id, last: past < end ? idAt(past - 1) : null })
  }
  return {
    from,
    to,
    /** The reader has gone back beyond what was drawn at first. */
    wentBack: part !== null,
    showOlder: () => {
      const first = Math.max(0, from - AT_ONCE)
      draw(first, Math.min(to, first + MOST))
    },
    showNewer: () => {
      const past = Math.min(end, to + AT_ONCE)
      draw(Math.max(from, past - MOST), past)
    },
    showNewest: () => setPart(null),
    /** Draws what stands before a message, too, so that nothing has to be added above it while the reader scrolls there. */
    showAround: (id: string) => {
      const place = placeOf(id)
      const first = Math.max(0, place - AT_ONCE)
      // One that waits stands after the newest.
      if (place < 0) setPart(null)
      else if (place >= to || first < from) draw(first, Math.min(end, first + MOST))
    },
  }
}
