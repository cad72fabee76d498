import type { EngineClient, EngineEvent } from '@pelmoria/contract'

export interface QueryState<Answer> {
  /** The latest one; undefined until the first arrives. */
  answer?: Answer
  /** Why the latest question failed. */
  problem?: string
}

/**
 * Asks the engine now and after every event that may have changed the answer, and shows each time what is known by
 * then. An answer that was overtaken by a later one is passed over. What this gives ends it.
 */
export const followAnswer = <Answer>(
  { onEvent }: Pick<EngineClient, 'onEvent'>,
  question: { ask: () => Promise<Answer>; changes: (event: EngineEvent) => boolean },
  show: (heard: QueryState<Answer>) => void,
): (() => void) => {
  let asked = 0
  let shown = 0
  let answer: Answer | undefined

  const ask = async () => {
    const number = ++asked
    const heard = await question.ask().then(
      (answer) => ({ answer }),
      (error: Error) => ({ problem: error.message }),
    )
    if (number < shown) return
    shown = number
    if ('answer' in heard) answer = heard.answer
    show({ answer, ...heard })
  }
  ask()
  const stop = onEvent((event) => {
    if (question.changes(event)) ask()
  })
  return () => {
    shown = Number.POSITIVE_INFINITY
    stop()
  }
}
