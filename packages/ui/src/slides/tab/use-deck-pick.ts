import { useCallback, useRef, useState } from 'react'

/** A request to open a deck. `n` distinguishes repeated requests. */
export interface DeckPick {
  deck: string
  n: number
}

/** The latest request to open a deck, until the tab has handled it. Other conversations do not see it. */
export const useDeckPick = (sessionKey: string | null) => {
  const [asked, setAsked] = useState<{ sessionKey: string | null; pick: DeckPick }>()
  const count = useRef(0)
  return {
    pick: asked?.sessionKey === sessionKey ? asked.pick : undefined,
    ask: useCallback(
      (deck: string) => setAsked({ sessionKey, pick: { deck, n: ++count.current } }),
      [sessionKey],
    ),
    clear: useCallback(() => setAsked(undefined), []),
  }
}
