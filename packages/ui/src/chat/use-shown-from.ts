import { useState } from 'react'

/** So many of the newest messages are drawn at first, and so many more whenever the reader goes further back. */
const AT_ONCE = 30

/** Which messages to draw: the newest, and older ones once the reader goes there. */
export const useShownFrom = (messages: readonly { id: string }[]) => {
  const [first, setFirst] = useState<string | null>(null)
  const placeOf = (id: string | null) => messages.findIndex((message) => message.id === id)
  // When the message that the reader had gone back to is no longer there, all are drawn, so that nothing else goes.
  const from = Math.max(0, first === null ? messages.length - AT_ONCE : placeOf(first))

  /** Draws what stands before a place, so that nothing has to be added above it while the reader scrolls there. */
  const showBefore = (place: number) => {
    const next = Math.max(0, place - AT_ONCE)
    if (place >= 0 && next < from) setFirst(messages[next]?.id ?? null)
  }
  return {
    from,
    showOlder: () => showBefore(from),
    showAround: (id: string) => showBefore(placeOf(id)),
  }
}
