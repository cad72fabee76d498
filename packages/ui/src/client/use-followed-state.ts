import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { type FollowedState, followState, type StateSource } from './follow-state'

/**
 * A state of the engine, kept current. Another `topic` starts with a new state. Without a topic or a client nothing is
 * loaded. A new client means a restored connection: the old state stays until the engine has answered.
 */
export const useFollowedState = <State>(
  client: EngineClient | null,
  topic: string | null,
  source: StateSource<State>,
): [State, FollowedState<State>] => {
  const [shown, setShown] = useState({ topic, state: source.known })
  const state = shown.topic === topic ? shown.state : source.known
  const following = useRef<FollowedState<State>>(undefined)

  const start = useEffectEvent((client: EngineClient, topic: string) =>
    followState(client, { ...source, known: state }, (state) => setShown({ topic, state })),
  )
  useEffect(() => {
    if (!client || topic === null) return
    const follower = start(client, topic)
    following.current = follower
    return follower.stop
  }, [client, topic])

  const controls = useMemo(
    (): FollowedState<State> => ({
      reload: async () => following.current?.reload(),
      change: (edit) => following.current?.change(edit),
    }),
    [],
  )
  return [state, controls]
}
