export type CloudClock = ReturnType<typeof createCloudClock>

/**
 * Derives the cloud's time from the "date" header of its responses. So pairing and remote access also work if this PC's
 * clock is wrong.
 */
export const createCloudClock = () => {
  /** How many milliseconds this PC's clock is ahead of the cloud's. */
  let aheadMs = 0
  return {
    now: (): number => Date.now() - aheadMs,
    /** Converts a time of the cloud to this PC's clock. */
    local: (cloudTime: number): number => cloudTime + aheadMs,
    syncWith({ headers }: Response, askedAt: number): void {
      const second = Date.parse(headers.get('date') ?? '')
      if (Number.isNaN(second)) return
      // The header has whole seconds, and the response took some time. Only a difference beyond that counts.
      aheadMs = Math.max(0, askedAt - second - 1000) + Math.min(0, Date.now() - second)
    },
  }
}
