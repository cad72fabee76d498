/*
 * Reduces the followed assistant state to two flags and a count of open questions.
 */
import type { EngineClient } from '@pelmoria/contract'
import { useFollowedState } from '../client/use-followed-state'
import { applyAssistantEvent, RESTING, readAssistant } from './assistant-state'

/** What the assistant is doing, for places outside its own screen. */
export const useZunState = (client: EngineClient) => {
  const [state] = useFollowedState(client, 'assistant', {
    known: RESTING,
    ask: async () => readAssistant(await client.call('zun.history', { limit: 1 })),
    apply: applyAssistantEvent,
  })

  const resting = state.phase === 'idle'
  // `waiting` is a special case of `working`: idle with 2 background tasks sets both, while a
  // phase other than idle sets only `working`.
  return {
    working: !resting || state.background > 0,
    waiting: resting && state.background > 0,
    asking: state.asking.length,
  }
}
