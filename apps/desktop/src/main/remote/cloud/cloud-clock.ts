export type CloudClock = ReturnType<typeof createCloudClock>

/** The cloud's time, which its answers tell, so that a PC whose clock is wrong can be paired and reached all the same. */
export const createCloudClock = () => {
  /** How far this PC's clock is ahead. */
  let aheadMs = 0
  return {
    now: (): number => Date.now() - aheadMs,
    /** By this PC's clock. */
    local: (cloudTime: number): number => cloudTime + aheadMs,
    hear({ headers }: Response, askedAt: number): void {
      const second = Date.parse(headers.get('date') ?? '')
      if (Number.isNaN(second)) return
      // Right is whatever the time of the way there and back explains.
      aheadMs = Math.max(0, askedAt - second - 1000) + Math.min(0, Date.now() - second)
    },
  }
}
