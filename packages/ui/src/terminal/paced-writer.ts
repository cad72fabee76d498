/**
 * The most characters per write. The view yields to the page only between writes, so one write must take far less than
 * a frame.
 */
export const PIECE = 4096
/** How many characters may be queued in the view, so that it does not wait between writes. */
const VIEW_QUEUE_MAX = 32 * PIECE
/** If the view falls further behind, the oldest output is dropped. It would scroll out of the view anyway. */
export const BACKLOG_MAX = 2_000_000

export type Write = (data: string, done?: () => void) => void

/**
 * Passes output to a terminal view as fast as the view can process it. `done` is called after the data was processed or
 * dropped.
 */
export const pacedWriter = (write: Write): Write => {
  const queue: { data: string; done?: () => void }[] = []
  let queued = 0
  let queuedInView = 0

  const takeOldest = () => {
    const piece = queue.shift()
    queued -= piece?.data.length ?? 0
    return piece
  }
  const fillView = () => {
    while (queuedInView < VIEW_QUEUE_MAX) {
      const piece = takeOldest()
      if (!piece) return
      queuedInView += piece.data.length
      write(piece.data, () => {
        queuedInView -= piece.data.length
        piece.done?.()
        fillView()
      })
    }
  }

  return (data, done) => {
    if (!data) return done?.()
    for (let at = 0; at < data.length; at += PIECE) {
      queue.push({ data: data.slice(at, at + PIECE), done: at + PIECE >= data.length ? done : undefined })
    }
    queued += data.length
    while (queued > BACKLOG_MAX) takeOldest()?.done?.()
    fillView()
  }
}
