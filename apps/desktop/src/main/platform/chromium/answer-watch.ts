/** How often a page is polled, and how long it may take to answer. */
const POLL_MS = 5000

/** Polls a page and reports when it stops answering and when it answers again. Returns the stop function. */
export function watchResponsiveness(
  ask: () => Promise<unknown>,
  changed: (answering: boolean) => void,
): () => void {
  let waiting = false
  let answering = true
  const report = (nowAnswering: boolean) => {
    if (answering === nowAnswering) return
    answering = nowAnswering
    changed(nowAnswering)
  }
  const timer = setInterval(() => {
    // Wait a moment before reporting: if this process was blocked, the answer may have arrived but not been read yet.
    if (waiting) return void setTimeout(() => waiting && report(false), 100).unref()
    waiting = true
    ask()
      .then(() => report(true))
      .catch(() => {}) // between two documents, crashed or closed: the next poll tries again
      .finally(() => {
        waiting = false
      })
  }, POLL_MS).unref()
  return () => clearInterval(timer)
}
