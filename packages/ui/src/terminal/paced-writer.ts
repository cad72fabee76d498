/** The view yields to the page only between writes, so one write must take far less than a frame. */
export const PIECE = 4096
/** Characters given to the view ahead of its work, so that it need not wait between pieces. */
const AHEAD = 32 * PIECE
/** When the view falls further behind a flood, the oldest output is skipped: it would scroll out of the view anyway. */
export const BACKLOG_MAX = 2_000_000

export type Write = (data: string, done?: () => void) => void

/** Passes output on to a terminal view at the view's pace. `done` is called once the data has been worked through. */
export const pacedWriter = (write: Write): Write => {
  const queue: { data: string; done?: () => void }[] = []
  let queued = 0
  let ahead = 0

  const take = () => {
    const piece = queue.shift()
    queued -= piece?.data.length ?? 0
    return piece
  }
  const pump = () => {
    while (ahead < AHEAD) {
      const piece = take()
      if (!piece) return
      ahead += piece.data.length
      write(piece.data, () => {
        ahead -= piece.data.length
        piece.done?.()
        pump()
      })
    }
  }

  return (data, done) => {
    if (!data) return done?.()
    for (let at = 0; at < data.length; at += PIECE) {
      queue.push({ data: data.slice(at, at + PIECE), done: at + PIECE >= data.length ? done : undefined })
    }
    queued += data.length
    while (queued > BACKLOG_MAX) take()?.done?.()
    pump()
  }
}
