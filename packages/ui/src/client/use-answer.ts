import type { EngineClient, EngineEvent, MethodName, MethodParams, MethodResult } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { followAnswer, type QueryState } from './follow-answer'

/**
 * What the engine answers to a method, kept current: it is asked again after every event that `changes` says may have
 * changed the answer. Nothing is asked while there are no params. Until the first answer it gives what the client
 * remembers, if anything.
 */
export const useAnswer = <Method extends MethodName>(
  client: EngineClient,
  method: Method,
  params: MethodParams<Method> | null,
  changes: (event: EngineEvent) => boolean = () => false,
): QueryState<MethodResult<Method>> & { reload: () => Promise<void> } => {
  const question = params && JSON.stringify([method, params])
  const [state, setState] = useState<QueryState<MethodResult<Method>> & { question: string }>()
  const ask = useEffectEvent(() => client.call(method, params as MethodParams<Method>))
  const mayChange = useEffectEvent(changes)
  const following = useRef<{ reload: () => Promise<void> }>(undefined)

  useEffect(() => {
    if (question === null) return
    const follower = followAnswer(
      client,
      { ask: () => ask(), changes: (event) => mayChange(event) },
      // What is known stays also when the first question over a mended line fails.
      ({ answer, problem }) =>
        setState((last) => {
          const known = last?.question === question ? last.answer : undefined
          return { answer: answer ?? known, problem, question }
        }),
    )
    following.current = follower
    return () => {
      following.current = undefined
      follower.stop()
    }
  }, [client, question])

  const reload = useCallback(async () => following.current?.reload(), [])
  const current = state?.question === question ? state : undefined
  const answer = current?.answer === undefined && params ? client.peek?.(method, params) : current?.answer
  return { answer, problem: current?.problem, reload }
}
