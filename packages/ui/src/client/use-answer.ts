import type { EngineClient, EngineEvent, MethodName, MethodParams, MethodResult } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useState } from 'react'
import { followAnswer, type QueryState } from './follow-answer'

/**
 * What the engine answers to a method, kept current: it is asked again after every event that `changes` says may have
 * changed the answer. Nothing is asked while there are no params.
 */
export const useAnswer = <Method extends MethodName>(
  client: EngineClient,
  method: Method,
  params: MethodParams<Method> | null,
  changes: (event: EngineEvent) => boolean = () => false,
): QueryState<MethodResult<Method>> => {
  const question = params && JSON.stringify([method, params])
  const [state, setState] = useState<{ question: typeof question; heard: QueryState<MethodResult<Method>> }>()
  const ask = useEffectEvent(() => client.call(method, params as MethodParams<Method>))
  const mayChange = useEffectEvent(changes)

  useEffect(() => {
    if (question === null) return
    return followAnswer(client, { ask: () => ask(), changes: (event) => mayChange(event) }, (heard) =>
      setState({ question, heard }),
    )
  }, [client, question])

  return state && state.question === question ? state.heard : {}
}
