import { type UIEvent, useCallback, useMemo, useState } from 'react'
import type { Sight } from './clips-in-sight'

/** Clips beside the visible part are drawn too, so that a scroll does not outrun them. */
const MARGIN = 300

/** How wide the lane is and how far it is scrolled, in steps: small movements draw nothing anew. */
export const useLaneSize = () => {
  const [width, setWidth] = useState(0)
  const [scrollX, setScrollX] = useState(0)
  const ref = useCallback((lane: HTMLElement | null) => {
    if (!lane) return
    const sizes = new ResizeObserver(() => setWidth(lane.clientWidth))
    sizes.observe(lane)
    return () => sizes.disconnect()
  }, [])
  const onScroll = ({ currentTarget }: UIEvent) =>
    setScrollX(Math.round(currentTarget.scrollLeft / MARGIN) * MARGIN)
  const sight = useMemo<Sight>(
    () => ({ from: scrollX - MARGIN, to: scrollX + width + MARGIN }),
    [scrollX, width],
  )
  return { width, sight, lane: { ref, onScroll } }
}
