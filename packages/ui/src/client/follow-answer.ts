import type { EngineEvent } from '@pelmoria/contract'

export interface QueryState<Answer> {
  /** The latest answer; undefined until the first arrives. */
  answer?: Answer
  /** Why the latest call failed. */
  problem?: string
}

/**
 * Asks now, on `reload` and after every event that may have changed the answer, until `stop`. An answer that arrives
 * after a newer one is ignored.
 */
export const followAnswer = <Answer, Event = EngineEvent>(
  { onEvent }: { onEvent: (listener: (event: Event) => void) => () => void },
  question: {
    ask: () => Promise<Answer>
    changes: (event: Event) => boolean
    /** If given, an event causes the call only after this time, so that one call covers a burst of events. */
    burstMs?: number
  },
  show: (state: QueryState<Answer>) => void,
): { reload: () => Promise<void>; stop: () => void } => {
  let lastCall = 0
  let lastShown = 0
  let answer: Answer | undefined
  let burstTimer: ReturnType<typeof setTimeout> | undefined

  const ask = async () => {
    clearTimeout(burstTimer)
    burstTimer = undefined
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
    if (!question.changes(event)) return
    if (question.burstMs === undefined) ask()
    else burstTimer ??= setTimeout(ask, question.burstMs)
  })
  return {
    reload: ask,
    stop: () => {
      lastShown = Number.POSITIVE_INFINITY
      clearTimeout(burstTimer)
      unsubscribe()
    },
  }
}
