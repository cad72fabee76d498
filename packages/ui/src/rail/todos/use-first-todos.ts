import type { EngineClient, EngineEvent } from '@pelmoria/contract'
import { useEffect, useEffectEvent } from 'react'
import type { ChatContext } from '../../chat'
import type { OpenTab } from '../rail-tab'

/** Opens the tab in an empty rail when the agent writes its first to-dos. */
export const useFirstTodos = (client: EngineClient, state: ChatContext['state'], open: OpenTab): void => {
  // `state` is that of the last render, so from before the event.
  const onEvent = useEffectEvent((event: EngineEvent) => {
    if (event.type !== 'session.todos' || event.sessionKey !== state.key) return
    if (event.todos.length > 0 && state.todos.length === 0) open('any-open')
  })
  useEffect(() => client.onEvent((event) => onEvent(event)), [client])
}
