import { flushSync } from 'react-dom'

// All texts of the window take turns: a hundred messages that come together hold up no frame more than one does.

const waiting = new Set<() => void>()
let isScheduled = false

const DRAWN_IN_A_FRAME = 2
/** A window that nobody sees has no frames. */
const FRAME_AT_MOST_MS = 100

/** Behind the next frame, in which the browser lays out what was drawn before. */
const afterFrame = (then: () => void) => {
  const timer = setTimeout(() => {
    cancelAnimationFrame(frame)
    then()
  }, FRAME_AT_MOST_MS)
  const frame = requestAnimationFrame(() => {
    clearTimeout(timer)
    setTimeout(then)
  })
}

const drawSome = () => {
  const turn = [...waiting].slice(0, DRAWN_IN_A_FRAME)
  for (const draw of turn) waiting.delete(draw)
  isScheduled = waiting.size > 0
  if (isScheduled) afterFrame(drawSome)
  flushSync(() => {
    for (const draw of turn) draw()
  })
}

/** Calls back when few other texts are drawn. Returns the cancellation. */
export const inTurn = (draw: () => void): (() => void) => {
  waiting.add(draw)
  if (!isScheduled) afterFrame(drawSome)
  isScheduled = true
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
