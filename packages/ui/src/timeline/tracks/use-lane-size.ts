import { type UIEvent, useCallback, useMemo, useState } from 'react'
import type { Sight } from './clips-in-sight'

/** Clips this close to the visible part are drawn too, so that scrolling shows no empty area. */
const MARGIN = 300

/** The lane's width and visible range. The scroll position is rounded so that small movements cause no render. */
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
