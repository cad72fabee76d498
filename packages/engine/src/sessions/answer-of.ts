import { bounded, type Clock } from '../core'

const ANSWER_MS = 5_000

/** What a child answers; undefined when there is nobody to ask, and when it fails to answer or takes too long. */
export const answerOf = async <T>(clock: Clock, answer: Promise<T> | undefined): Promise<T | undefined> =>
  answer && bounded(answer, { ms: ANSWER_MS, clock }).catch(() => undefined)
