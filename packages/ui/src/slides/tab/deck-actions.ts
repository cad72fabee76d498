import type { CanvasDeck, DeckView, EngineClient } from '@pelmoria/contract'
import { errText } from '../err-text'
import { SLIDES_COPY as COPY } from './texts'

export interface RemovedDeck {
  title: string
  trashed: string
}

export interface DeckActionHost {
  client: EngineClient
  sessionKey: string
  say: (text: string) => void
  loadDecks: () => Promise<void>
}

/** The actions on whole decks. Each reports a failure and reloads the list; none rejects. */
export const deckActions = ({ client, sessionKey, say, loadDecks }: DeckActionHost) => {
  const run = async (work: () => Promise<unknown>) => {
    await work().catch((error) => say(errText(error)))
    await loadDecks()
  }
  return {
    rename: (deck: string, title: string) =>
      run(() => client.call('slides.rename', { sessionKey, deck, title })),

    copy: (deck: string) =>
      run(async () => say(COPY.copied((await client.call('slides.copy', { sessionKey, deck })).deck.title))),

    remove: ({ name, title }: DeckView, onRemoved: (removed: RemovedDeck) => void) =>
      run(async () => {
        const { trashed } = await client.call('slides.remove', { sessionKey, deck: name })
        onRemoved({ title, trashed })
      }),

    /** Returns whether the deck was restored. */
    async restore(trashed: string): Promise<boolean> {
      let isBack = false
      await run(async () => {
        const { conflict } = await client.call('slides.restoreDeck', { sessionKey, trashed })
        if (conflict) say(COPY.restoreTaken)
        else isBack = true
      })
      return isBack
    },

    importAll: (canvas: readonly CanvasDeck[]) =>
      run(async () => {
        let count = 0
        for (const { deck } of canvas) {
          const { conflict } = await client.call('slides.import', { sessionKey, deck })
          if (conflict) say(COPY.importConflict(deck))
          else count++
        }
        if (count > 0) say(COPY.imported(count))
      }),
  }
}
