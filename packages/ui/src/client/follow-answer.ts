import type { EngineClient, EngineEvent } from '@pelmoria/contract'

export interface QueryState<Answer> {
  /** The latest answer; undefined until the first arrives. */
  answer?: Answer
  /** Why the latest call failed. */
  problem?: string
}

/**
 * Asks the engine now, on `reload` and after every event that may have changed the answer, until `stop`. An answer that
 * arrives after a newer one is ignored.
 */
export const followAnswer = <Answer>(
  { onEvent }: Pick<EngineClient, 'onEvent'>,
  question: { ask: () => Promise<Answer>; changes: (event: EngineEvent) => boolean },
  show: (state: QueryState<Answer>) => void,
): { reload: () => Promise<void>; stop: () => void } => {
  let lastCall = 0
  let lastShown = 0
  let answer: Answer | undefined

  const ask = async () => {
    const number = ++lastCall
    const result = await question.ask().then(
      (answer) => ({ answer }),
      (error: Error) => ({ problem: error.message }),
    )
    if (number < lastShown) return
    lastShown = number
    if ('answer' in result) answer = result.answer
    show({ answer, ...result })
  }
  ask()
  const unsubscribe = onEvent((event) => {
    if (question.changes(event)) ask()
  })
  return {
    reload: ask,
    stop: () => {
      lastShown = Number.POSITIVE_INFINITY
      unsubscribe()
    },
  }
}
