import type { ChecksView, EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../client/use-answer'

/** The engine's checks, kept current, with a function that changes them. */
export const useChecks = (client: EngineClient) => {
  const {
    answer: view,
    problem,
    set,
  } = useAnswer(client, 'checks.list', {}, ({ type }) => type === 'checks.changed')
  const [error, setError] = useState<string>()

  /** Resolves with the call's answer. On failure it shows the error and resolves with undefined. */
  const act = async <Answer extends object>(call: Promise<Answer>): Promise<Answer | undefined> => {
    setError(undefined)
    try {
      const result = await call
      if (isView(result)) set(result)
      return result
    } catch (failure) {
      setError((failure as Error).message)
      return undefined
    }
  }
  return { view, error: error ?? problem, act }
}

const isView = (answer: object): answer is ChecksView => 'checks' in answer
