import type { Clock } from '../core'

const ANSWER_MS = 5_000

/** What a child answers; undefined when there is nobody to ask, and when it fails to answer or takes too long. */
export const answerOf = async <T>(clock: Clock, answer: Promise<T> | undefined): Promise<T | undefined> =>
  answer &&
  new Promise((resolve) => {
    const timer = clock.setTimeout(() => resolve(undefined), ANSWER_MS)
    const end = (value?: T) => {
      clock.clearTimeout(timer)
      resolve(value)
    }
    answer.then(end, () => end())
  })
