import { bounded, type Clock } from '../core'

const ANSWER_MS = 5_000

/** Resolves with the child's answer; undefined when there is no child, it fails, or 5 seconds have passed. */
export const answerInTime = async <T>(clock: Clock, answer: Promise<T> | undefined): Promise<T | undefined> =>
  answer && bounded(answer, { ms: ANSWER_MS, clock }).catch(() => undefined)
