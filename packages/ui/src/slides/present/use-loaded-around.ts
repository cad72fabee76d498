import { useEffect, useState } from 'react'

/** The slide's own process draws its first frame a little after ours. */
const MOVE_START_MS = 50
/** How many slides are loaded before and after the current one. */
export const [BEHIND, AHEAD] = [1, 2]

/**
 * The slide around which pages are loaded. After a move to one of those it follows only once the move is on screen,
 * since dropping a page and loading another would hold up its first frame.
 */
export const useLoadedAround = (index: number): number => {
  const [around, setAround] = useState(index)
  if (index < around - BEHIND || index > around + AHEAD) setAround(index)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => setAround(index), MOVE_START_MS)
    })
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
  }, [index])
  return around
}
