/*
 * Answers each `cards.*` request from the card book, which is awaited through `book()` on every
 * call. Card requests go to its store, a scan to its own `scan`, and key requests to its `keys`.
 */
import type { BusinessCardMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { CardBook } from './card-book'

export const businessCardMethods = (book: () => Promise<CardBook>): Handlers<BusinessCardMethods> => {
  // Both key changes answer with the status read after the change. If the change rejects, the
  // await leaves the function, so no change is emitted.
  const changeKey = async (change: (keys: CardBook['keys']) => unknown) => {
    const opened = await book()
    await change(opened.keys)
    opened.emitChanged()
    return opened.keys.status()
  }
  return {
    'cards.list': async () => ({ cards: (await book()).store.list() }),
    'cards.scan': async (params) => (await book()).scan(params),
    'cards.save': async (params) => ({ card: (await book()).store.save(params) }),
    'cards.remove': async ({ id }) => {
      const { store } = await book()
      store.remove(id)
      return { ok: true }
    },
    'cards.image': async (params) => ({ image: (await book()).store.image(params) }),
    'cards.ocrStatus': async () => (await book()).keys.status(),
    'cards.setClova': (key) => changeKey((keys) => keys.set(key)),
    'cards.clearClova': () => changeKey((keys) => keys.clear()),
  }
}
