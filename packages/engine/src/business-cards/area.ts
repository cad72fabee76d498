/*
 * Loads the card book at the first call of `book` and shares that one promise with later calls.
 * `stop` awaits the same promise, and does not load the book just to stop it.
 */
import type { Area } from '../area'
import type { Core } from '../core'
import type { CardBook, CardBookNeeds } from './card-book'
import { businessCardMethods } from './methods'

/** The business-card book, which loads at its first call. */
export const businessCardsArea = (core: Core, needs: CardBookNeeds) => {
  let loaded: Promise<CardBook> | undefined
  const book = () => {
    loaded ??= import('./card-book').then(({ CardBook }) => new CardBook(core, needs))
    return loaded
  }
  return {
    methods: [businessCardMethods(book)],
    stop: async () => (await loaded)?.stop(),
  } satisfies Area
}
