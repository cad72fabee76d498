import type { ChecksView, EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../client/use-answer'

/** The engine's checks, kept current, and the way to change them. */
export const useChecks = (client: EngineClient) => {
  const { answer, problem } = useAnswer(client, 'checks.list', {}, ({ type }) => type === 'checks.changed')
  /** What an action answered holds until the list has been read again. */
  const [changed, setChanged] = useState<{ view: ChecksView; over?: ChecksView }>()
  const [error, setError] = useState<string>()

  /** Resolves with the call's answer, or with undefined once its failure is shown. */
  const act = async <Answer extends object>(call: Promise<Answer>): Promise<Answer | undefined> => {
    setError(undefined)
    try {
      const result = await call
      if (isView(result)) setChanged({ view: result, over: answer })
      return result
    } catch (failure) {
      setError((failure as Error).message)
      return undefined
    }
  }
  return { view: changed && changed.over === answer ? changed.view : answer, error: error ?? problem, act }
}

const isView = (answer: object): answer is ChecksView => 'checks' in answer
