import { flushSync } from 'react-dom'

// All texts of the window share this queue, so that a hundred messages that render at once do not block the page.

const waiting = new Set<() => void>()
let isScheduled = false

const TEXTS_PER_FRAME = 2
/** A hidden window gets no animation frames, so a timer stands in. */
const MAX_FRAME_MS = 100

/** Runs a function after the next frame, in which the browser lays out what was rendered before. */
const afterFrame = (then: () => void) => {
  const timer = setTimeout(() => {
    cancelAnimationFrame(frame)
    then()
  }, MAX_FRAME_MS)
  const frame = requestAnimationFrame(() => {
    clearTimeout(timer)
    setTimeout(then)
  })
}

const renderNextTexts = () => {
  const batch = [...waiting].slice(0, TEXTS_PER_FRAME)
  for (const draw of batch) waiting.delete(draw)
  isScheduled = waiting.size > 0
  if (isScheduled) afterFrame(renderNextTexts)
  flushSync(() => {
    for (const draw of batch) draw()
  })
}

/** Calls `draw` when it is its turn: only a few texts are rendered in a frame. Returns the cancel function. */
export const renderInTurn = (draw: () => void): (() => void) => {
  waiting.add(draw)
  if (!isScheduled) afterFrame(renderNextTexts)
  isScheduled = true
  return () => waiting.delete(draw)
}

const MAX_SIZE_PER_FRAME = 1200

let reserved = 0

/** Counts a text of this size towards what is rendered before the next frame. Returns false if that is too much. */
export const reserveInFrame = (size: number): boolean => {
  if (reserved === 0) setTimeout(() => (reserved = 0))
  reserved += size
  return reserved <= MAX_SIZE_PER_FRAME
}
