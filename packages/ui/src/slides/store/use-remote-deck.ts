import type { DesignFrame, EngineClient, EngineEvent } from '@pelmoria/contract'
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { RemoteDeck } from './remote-deck'

/** Whether the event may have changed how the conversation's decks look. */
export const changesDecks = (event: EngineEvent, sessionKey: string): boolean =>
  (event.type === 'slides.changed' || event.type === 'designSystem.changed') &&
  event.sessionKey === sessionKey

const noSubscription = () => () => {}

/**
 * The store of the open deck, kept current. It is undefined while no deck is open, and for a moment after another one
 * is opened.
 */
export const useRemoteDeck = (
  client: EngineClient,
  sessionKey: string,
  deck: string | undefined,
): { store: RemoteDeck | undefined; frames: DesignFrame[] } => {
  const [made, setMade] = useState<RemoteDeck>()
  // A reconnect creates a new client object with the same `call`. Depending on `call` alone keeps the store and its
  // screen.
  const { call } = client
  // biome-ignore lint/correctness/useExhaustiveDependencies: `call` stands for the client
  useEffect(() => {
    if (deck === undefined) return
    const store = new RemoteDeck(client, sessionKey, deck)
    setMade(store)
    return () => {
      store.close()
      setMade(undefined)
    }
  }, [call, sessionKey, deck])

  const store =
    made?.client.call === call && made.sessionKey === sessionKey && made.deck === deck ? made : undefined
  useEffect(() => {
    if (!store) return
    store.loadOutline()
    return client.onEvent((event) => {
      if (changesDecks(event, store.sessionKey)) store.loadOutline()
    })
  }, [client, store])

  const version = useSyncExternalStore(store?.subscribe ?? noSubscription, () => store?.version ?? 0)
  return { store, frames: useFrames(store, version) }
}

const useFrames = (store: RemoteDeck | undefined, version: number): DesignFrame[] =>
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for the store's content
  useMemo(() => store?.frames() ?? [], [store, version])

/** Keeps the named slides loaded while the component is mounted. */
export const useHold = (hold: RemoteDeck['hold'] | undefined, names: readonly string[]): void => {
  const list = names.join('\n')
  useEffect(() => (list ? hold?.(list.split('\n')) : undefined), [hold, list])
}
