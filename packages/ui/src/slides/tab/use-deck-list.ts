import type { DeckList, EngineClient } from '@pelmoria/contract'
import { useCallback, useEffect, useRef, useState } from 'react'
import { followAnswer } from '../../client/follow-answer'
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
  let retry: ReturnType<typeof setTimeout> | undefined
  // Without previews: each card reads its own first slide, and only when that has changed.
  const ask = (): Promise<DeckListState> =>
    client.call('slides.decks', { sessionKey, previews: false }).then(
      (list) => ({ list }),
      (error) => (olderPc(error) ? { list: NO_DECKS, problem: 'older' } : Promise.reject(error)),
    )
  const { reload, stop } = followAnswer(
    client,
    { ask, changes: (event) => changesDecks(event, sessionKey) },
    ({ answer, problem }) => {
      clearTimeout(retry)
      if (problem === undefined || !remote || answer?.problem) return show(answer ?? { list: NO_DECKS })
      retry = setTimeout(reload, RETRY_MS)
      show({ ...answer, problem: 'connecting' })
    },
  )
  return {
    load: reload,
    stop: () => {
      clearTimeout(retry)
      stop()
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
