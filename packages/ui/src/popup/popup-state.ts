import type { PopupCard } from '@pelmoria/contract'

interface PopupState {
  cards: PopupCard[]
  /** The index of the visible card. */
  index: number
  /** When a card last appeared by itself, and not because the person chose it. */
  arrivedAt: number
  failure: string | null
}

export type PopupAction =
  | { type: 'cards'; cards: PopupCard[]; now: number }
  | { type: 'step'; by: 1 | -1 }
  | { type: 'failed'; id: string; message: string }

export const NO_CARDS: PopupState = { cards: [], index: 0, arrivedAt: 0, failure: null }

export const reducePopup = (state: PopupState, action: PopupAction): PopupState => {
  const shownId = state.cards[state.index]?.approval.id
  switch (action.type) {
    case 'cards': {
      const { cards, now } = action
      const index = cards.findIndex(({ approval }) => approval.id === shownId)
      if (index >= 0) return { ...state, cards, index }
      // The visible card is gone. Shows the one that took its place.
      return {
        cards,
        index: Math.max(0, Math.min(state.index, cards.length - 1)),
        arrivedAt: now,
        failure: null,
      }
    }
    case 'step': {
      const { length } = state.cards
      return { ...state, index: (state.index + action.by + length) % length, failure: null }
    }
    case 'failed':
      return action.id === shownId ? { ...state, failure: action.message } : state
  }
}
