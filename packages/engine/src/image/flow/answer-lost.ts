/**
 * The connection broke after the whole request was sent, perhaps in the middle of the answer. The provider may have
 * done the work, and then charges for it.
 */
export class AnswerLost extends TypeError {
  constructor(cause: unknown) {
    super('fetch failed', { cause }) // the same text as the error of `fetch`
  }
}

export const isAnswerLost = (error: unknown): boolean =>
  error instanceof AnswerLost || (error instanceof Error && isAnswerLost(error.cause))
