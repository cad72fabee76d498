import { useEffect, useState } from 'react'
import { inTurn, takeRoom } from './turns'

/**
 * Renders a long text piece by piece, so that the page is never blocked: from the end, where the view is, or with
 * `fromStart` from the start. The returned function tells whether a piece still has to wait.
 */
export const useDrawing = (pieces: number, fromStart: boolean, dense = 0) => {
  const [left, setLeft] = useState(() => (dense === 0 || takeRoom(dense) ? pieces - 1 : pieces))
  useEffect(() => (left > 0 ? inTurn(() => setLeft(left - 1)) : undefined), [left])
  return (place: number): boolean => (fromStart ? pieces - 1 - place : place) < left
}
