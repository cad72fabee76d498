/** A failure after money was spent, which is booked in spite of it. */
export class PaidFailure extends Error {
  constructor(
    message: string,
    readonly costUsd: number,
  ) {
    super(message)
  }
}
