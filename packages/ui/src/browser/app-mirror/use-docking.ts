import { MIRROR_MIN_SIDE, type MirrorRect, type ShellAppMirror } from '@pelmoria/contract'
import { type RefObject, useEffect } from 'react'

const SETTLE_MS = 400

/** The box's position on the page, or undefined if it is too small for a window. */
export const slotOf = (box: HTMLElement | null): MirrorRect | undefined => {
  if (!box) return undefined
  const { x, y, width, height } = box.getBoundingClientRect()
  return Math.min(width, height) >= MIRROR_MIN_SIDE ? { x, y, width, height } : undefined
}

/** Keeps the real window positioned over the box. */
export const useDocking = (
  mirror: ShellAppMirror,
  id: string,
  box: RefObject<HTMLElement | null>,
  on: boolean,
) => {
  useEffect(() => {
    if (!on || !box.current) return
    let timer: number | undefined
    const dock = () => {
      const slot = slotOf(box.current)
      if (slot) mirror.dock(id, slot).catch(() => {}) // the next click docks again and reports a failure
    }
    const scheduleDock = () => {
      clearTimeout(timer)
      timer = window.setTimeout(dock, SETTLE_MS)
    }
    const sizes = new ResizeObserver(scheduleDock) // also reports the first size
    sizes.observe(box.current)
    window.addEventListener('resize', scheduleDock)
    return () => {
      clearTimeout(timer)
      sizes.disconnect()
      window.removeEventListener('resize', scheduleDock)
    }
  }, [mirror, id, box, on])
}
