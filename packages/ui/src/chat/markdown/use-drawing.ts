import { useEffect, useState } from 'react'
import { renderInTurn, reserveInFrame } from './turns'

/**
 * Schedules the rendering of a long text piece by piece, so that the page is never blocked: from the end, where the
 * view is, or with `fromStart` from the start. The returned function tells whether a piece still has to wait.
 */
export const useDrawing = (pieces: number, fromStart: boolean, dense = 0) => {
  // The first piece is rendered at once, unless its many elements (`dense`) exceed what this frame can render.
  const [remaining, setRemaining] = useState(() =>
    dense === 0 || reserveInFrame(dense) ? pieces - 1 : pieces,
  )
  useEffect(() => (remaining > 0 ? renderInTurn(() => setRemaining(remaining - 1)) : undefined), [remaining])
  return (place: number): boolean => (fromStart ? pieces - 1 - place : place) < remaining
}
