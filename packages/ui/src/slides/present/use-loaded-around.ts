import { useEffect, useState } from 'react'

/** The time until a slide change is visible: the slide's own process draws its first frame a little after ours. */
const MOVE_START_MS = 50
/** How many slides are loaded before and after the current one. */
export const [BEHIND, AHEAD] = [1, 2]

/**
 * Returns the index around which pages stay loaded. After a move to a loaded slide, it changes only once the move is on
 * screen: dropping one page and loading another would delay the first frame.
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
