/** A failure after money was spent. The cost is still booked. */
export class PaidFailure extends Error {
  constructor(
    message: string,
    readonly costUsd: number,
  ) {
    super(message)
  }
}
