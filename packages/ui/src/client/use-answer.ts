import type { EngineClient, EngineEvent, MethodName, MethodParams, MethodResult } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { followAnswer, type QueryState } from './follow-answer'

/**
 * The engine's answer to a method, kept current: the method is called again after every event for which `changes` is
 * true. With null as params nothing is called. Until the first answer, the client's cached one is returned, if there is
 * one. `set` replaces it until the next answer, for example with the result of a change.
 */
export const useAnswer = <Method extends MethodName>(
  client: EngineClient,
  method: Method,
  params: MethodParams<Method> | null,
  changes: (event: EngineEvent) => boolean = () => false,
): QueryState<MethodResult<Method>> & {
  reload: () => Promise<void>
  set: (answer: MethodResult<Method>) => void
} => {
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
      // The known answer stays even if the first call over a restored connection fails.
      ({ answer, problem }) =>
        setState((last) => {
          const known = last?.question === question ? last.answer : undefined
          return { answer: problem === undefined ? answer : known, problem, question }
        }),
    )
    following.current = follower
    return () => {
      following.current = undefined
      follower.stop()
    }
  }, [client, question])

  const reload = useCallback(async () => following.current?.reload(), [])
  const set = (answer: MethodResult<Method>) =>
    setState((last) =>
      question !== null && (!last || last.question === question) ? { ...last, answer, question } : last,
    )
  const current = state?.question === question ? state : undefined
  const answer = current?.answer === undefined && params ? client.peek?.(method, params) : current?.answer
  return { answer, problem: current?.problem, reload, set }
}
