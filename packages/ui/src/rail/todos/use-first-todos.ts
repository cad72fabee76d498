import type { EngineClient, EngineEvent } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef } from 'react'
import type { ChatContext } from '../../chat'
import type { OpenTab } from '../rail-tab'

/** Opens the tab in an empty rail when the agent writes its first to-dos. */
export const useFirstTodos = (client: EngineClient, state: ChatContext['state'], open: OpenTab): void => {
  // `state` is updated once a frame. Until it includes the latest event, the count of that event is used.
  const latest = useRef<{ count: number; over: unknown }>(undefined)
  const onEvent = useEffectEvent((event: EngineEvent) => {
    if (event.type !== 'session.todos' || event.sessionKey !== state.key) return
    const before = latest.current?.over === state.todos ? latest.current.count : state.todos.length
    latest.current = { count: event.todos.length, over: state.todos }
    if (event.todos.length > 0 && before === 0) open('any-open')
  })
  useEffect(() => client.onEvent((event) => onEvent(event)), [client])
}
