/** A failure that came after money was spent. The money is booked all the same. */
export class PaidFailure extends Error {
  constructor(
    message: string,
    readonly costUsd: number,
  ) {
    super(message)
  }
}
