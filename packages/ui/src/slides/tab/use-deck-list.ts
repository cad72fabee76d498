import type { DeckList, EngineClient } from '@pelmoria/contract'
import { useCallback, useEffect, useRef, useState } from 'react'
import { olderPc } from '../../client/older-pc'
import { changesDecks, RETRY_MS } from '../store'

export interface DeckListState {
  /** Undefined until the first answer. */
  list?: Pick<DeckList, 'decks' | 'canvas' | 'remote'>
  /** "older": the PC does not know decks. "connecting": a remote screen got no answer and asks again. */
  problem?: 'older' | 'connecting'
}

const NO_DECKS: DeckListState['list'] = { decks: [], canvas: [], remote: { edit: false, props: false } }

/** Reads a conversation's decks now and after each change, until `stop`. `load` never fails. */
export const watchDeckList = (
  client: EngineClient,
  sessionKey: string,
  remote: boolean,
  show: (state: DeckListState) => void,
): { load: () => Promise<void>; stop: () => void } => {
  let state: DeckListState = {}
  let retry: ReturnType<typeof setTimeout> | undefined
  let stopped = false

  const afterFailure = (error: unknown): DeckListState => {
    if (olderPc(error)) return { list: state.list ?? NO_DECKS, problem: 'older' }
    return remote ? { list: state.list, problem: 'connecting' } : { list: state.list ?? NO_DECKS }
  }
  const load = async () => {
    // Without previews: each card reads its own first slide, and only when that has changed.
    const next: DeckListState = await client
      .call('slides.decks', { sessionKey, previews: false })
      .then((list) => ({ list }), afterFailure)
    if (stopped || state.problem === 'older') return
    state = next
    clearTimeout(retry)
    if (state.problem === 'connecting') retry = setTimeout(load, RETRY_MS)
    show(state)
  }

  load()
  const unsubscribe = client.onEvent((event) => {
    if (changesDecks(event, sessionKey)) load()
  })
  return {
    load,
    stop: () => {
      stopped = true
      clearTimeout(retry)
      unsubscribe()
    },
  }
}

export const useDeckList = (client: EngineClient, sessionKey: string, remote: boolean) => {
  const [state, setState] = useState<DeckListState>({})
  const currentWatcher = useRef<{ load: () => Promise<void> }>(undefined)
  useEffect(() => {
    const watcher = watchDeckList(client, sessionKey, remote, setState)
    currentWatcher.current = watcher
    return watcher.stop
  }, [client, sessionKey, remote])
  return { ...state, load: useCallback(async () => currentWatcher.current?.load(), []) }
}
