import type { EngineClient } from '@pelmoria/contract'
import { useRef } from 'react'
import type { ChatContext } from '../../chat'
import { useSubscription } from '../../kit'
import type { OpenTab } from '../rail-tab'

/** Opens the tab when the agent writes its first to-dos, unless another tab is open. */
export const useFirstTodos = (client: EngineClient, state: ChatContext['state'], open: OpenTab): void => {
  // `state` is updated once a frame. While it still has the old to-dos, use the count of the latest event.
  const latest = useRef<{ count: number; staleTodos: unknown }>(undefined)
  useSubscription(client.onEvent, (event) => {
    if (event.type !== 'session.todos' || event.sessionKey !== state.key) return
    const before = latest.current?.staleTodos === state.todos ? latest.current.count : state.todos.length
    latest.current = { count: event.todos.length, staleTodos: state.todos }
    if (event.todos.length > 0 && before === 0) open('any-open')
  })
}
