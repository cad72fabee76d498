import { flushSync } from 'react-dom'

// All texts of the window share this queue. A hundred messages at once then block no frame for longer than one does.

const waiting = new Set<() => void>()
let isScheduled = false

const DRAWN_IN_A_FRAME = 2
/** A hidden window gets no animation frames, so a timer stands in. */
const FRAME_AT_MOST_MS = 100

/** Runs a function after the next frame, in which the browser lays out what was rendered before. */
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

/** Calls `draw` when it is its turn: only a few texts are rendered in a frame. Returns the cancel function. */
export const inTurn = (draw: () => void): (() => void) => {
  waiting.add(draw)
  if (!isScheduled) afterFrame(drawSome)
  isScheduled = true
  return () => waiting.delete(draw)
}

const MOST_AT_ONCE = 1200

let drawn = 0

/** Whether a text of this size can still be rendered before the next frame. */
export const takeRoom = (size: number): boolean => {
  if (drawn === 0) setTimeout(() => (drawn = 0))
  drawn += size
  return drawn <= MOST_AT_ONCE
}
