/** How often a page is asked, and how long it may take to answer. */
const PATIENCE_MS = 5000

/** Asks a page again and again, and tells when it stops answering and when it answers again. Gives the stop. */
export function watchAnswers(ask: () => Promise<unknown>, changed: (answering: boolean) => void): () => void {
  let waiting = false
  let answering = true
  const tell = (now: boolean) => {
    if (answering === now) return
    answering = now
    changed(now)
  }
  const timer = setInterval(() => {
    // After a stall of this process, the answer may have come and not been read yet.
    if (waiting) return void setTimeout(() => waiting && tell(false), 100).unref()
    waiting = true
    ask()
      .then(() => tell(true))
      .catch(() => {}) // between two documents, crashed or closed: asked again next time
      .finally(() => {
        waiting = false
      })
  }, PATIENCE_MS).unref()
  return () => clearInterval(timer)
}
