import { flushSync } from 'react-dom'

// All texts of the window take turns: a hundred messages that come together hold up no frame more than one does.

const waiting = new Set<() => void>()
let isScheduled = false

const schedule = () => {
  if (isScheduled || waiting.size === 0) return
  isScheduled = true
  setTimeout(() => {
    isScheduled = false
    const [draw] = waiting
    if (draw) waiting.delete(draw)
    if (draw) flushSync(draw)
    schedule()
  })
}

/** Calls back in a task in which no other text is drawn. Returns the cancellation. */
export const inTurn = (draw: () => void): (() => void) => {
  waiting.add(draw)
  schedule()
  return () => waiting.delete(draw)
}

const MOST_AT_ONCE = 1200

let drawn = 0

/** Whether there is room for so much more before the next frame. */
export const takeRoom = (size: number): boolean => {
  if (drawn === 0) setTimeout(() => (drawn = 0))
  drawn += size
  return drawn <= MOST_AT_ONCE
}
