import { useEffect, useRef } from 'react'
import { motionOk } from '../kit'
import { headingId } from './settings-section'

/**
 * Scrolls to a section of `column` and focuses its heading. Sections appear and grow while their data loads, so it
 * keeps scrolling to the heading until the person scrolls, clicks or types.
 */
export const useJump = () => {
  const column = useRef<HTMLDivElement>(null)
  const stopFollowing = useRef<() => void>(undefined)
  useEffect(() => () => stopFollowing.current?.(), [])

  const jump = (sectionId: string) => {
    stopFollowing.current?.()
    let heading: HTMLElement | null = null
    const show = () => {
      if (!heading) {
        heading = document.getElementById(headingId(sectionId))
        heading?.focus({ preventScroll: true })
      }
      heading?.scrollIntoView({ behavior: motionOk() ? 'smooth' : 'instant' })
    }
    show()

    const sizes = new ResizeObserver(show)
    if (column.current) sizes.observe(column.current)
    const following = new AbortController()
    const stop = () => {
      sizes.disconnect()
      following.abort()
    }
    for (const input of ['wheel', 'pointerdown', 'keydown']) {
      addEventListener(input, stop, { capture: true, passive: true, signal: following.signal })
    }
    stopFollowing.current = stop
  }

  return { column, jump }
}
