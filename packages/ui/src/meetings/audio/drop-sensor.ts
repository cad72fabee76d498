const DROP_WINDOW_MS = 30_000
const MIN_RECEIVED_SHARE = 0.97

/** Detects lost audio: fewer samples arrive than the elapsed time implies. Reports at most once per window. */
export const createDropSensor = (sampleRate: number) => {
  let marks: { at: number; total: number }[] = []
  let total = 0
  return {
    /** Counts received samples. Returns whether audio was lost since the start of the window. */
    feed(samples: number, nowMs: number): boolean {
      total += samples
      marks.push({ at: nowMs, total })
      const index = marks.findLastIndex(({ at }) => nowMs - at >= DROP_WINDOW_MS)
      const from = marks[index]
      if (!from) return false
      const dropped = total - from.total <= ((nowMs - from.at) / 1000) * sampleRate * MIN_RECEIVED_SHARE
      marks = marks.slice(dropped ? -1 : index)
      return dropped
    },
    reset() {
      marks = []
      total = 0
    },
  }
}
