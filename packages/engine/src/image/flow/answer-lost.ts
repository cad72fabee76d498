/** The line broke after a whole request had been sent: nobody can tell whether the work was done, and costs its price. */
export class AnswerLost extends TypeError {
  constructor(cause: unknown) {
    super('fetch failed', { cause }) // as the platform's client says it
  }
}

export const isAnswerLost = (error: unknown): boolean =>
  error instanceof AnswerLost || (error instanceof Error && isAnswerLost(error.cause))
