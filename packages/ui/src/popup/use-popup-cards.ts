import type { CardDecision, ShellApprovalPopup } from '@pelmoria/contract'
import { useEffect, useReducer, useRef } from 'react'
import { NO_CARDS, reducePopup } from './popup-state'
import { readCards } from './read-cards'
import { POPUP_COPY } from './texts'

/** The shell's cards, the visible one, and what the person can do with it. */
export const usePopupCards = (popup: ShellApprovalPopup, armMs: number) => {
  const [{ cards, index, arrivedAt, failure }, dispatch] = useReducer(reducePopup, NO_CARDS)
  const deciding = useRef(false)
  const card = cards[index]

  useEffect(() => {
    const receive = (value: unknown) =>
      dispatch({ type: 'cards', cards: readCards(value), now: performance.now() })
    const stop = popup.onCards(receive)
    popup.cards().then(receive, () => {}) // on failure, the next `onCards` event brings them
    return stop
  }, [popup])

  const decide = async (decision: CardDecision, updatedInput?: unknown) => {
    // Ignore a press right after the card appeared: it was meant for what was there before.
    if (!card || deciding.current || performance.now() < arrivedAt + armMs) return
    const { id } = card.approval
    deciding.current = true
    const answer = await popup.decide(id, decision, updatedInput).catch(() => undefined)
    deciding.current = false
    if (!answer?.ok) dispatch({ type: 'failed', id, message: answer?.message || POPUP_COPY.failed })
  }
  const step = (by: 1 | -1) => dispatch({ type: 'step', by })

  return { card, position: index + 1, count: cards.length, failure, decide, step }
}
