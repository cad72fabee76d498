/** A failure after money was spent. The cost is still booked. */
export class PaidFailure extends Error {
  constructor(
    message: string,
    readonly costUsd: number,
    /** See `MadeImages`. */
    readonly lostUsd = 0,
  ) {
    super(message)
  }
}
