import { useLayoutEffect, useRef } from 'react'
import { motionOk } from '../kit'

/** This close to the end, the reader counts as being there. */
const NEAR_PX = 80

/** Keeps a scrolled column at its end while it grows, as long as the reader is there. */
export const useStickToEnd = (nearPx = NEAR_PX) => {
  const scroller = useRef<HTMLDivElement>(null)
  const column = useRef<HTMLDivElement>(null)
  const reader = useRef({ atEnd: true, travels: false })

  const toEnd = () => {
    reader.current.atEnd = true
    scroller.current?.scrollTo(0, scroller.current.scrollHeight)
  }
  const goTo = (element: Element) => {
    reader.current = { atEnd: false, travels: true }
    element.scrollIntoView({ block: 'start', behavior: motionOk() ? 'smooth' : 'instant' })
  }

  useLayoutEffect(() => {
    const box = scroller.current
    const content = column.current
    if (!box || !content) return
    let top = box.scrollTop
    const scrolled = () => {
      // Content that grows moves the end away, not the reader.
      const movedUp = box.scrollTop < top
      top = box.scrollTop
      if (reader.current.travels) return
      if (box.scrollHeight - box.clientHeight - top <= nearPx) reader.current.atEnd = true
      else if (movedUp) reader.current.atEnd = false
    }
    const arrived = () => {
      reader.current.travels = false
      scrolled()
    }
    const sizes = new ResizeObserver(() => {
      if (reader.current.atEnd) box.scrollTo(0, box.scrollHeight)
    })
    // What the reader unfolds grows away from the handle, which stays in its place.
    const clicked = (event: Event) => {
      if ((event.target as Element).closest('[aria-expanded]')) reader.current.atEnd = false
    }
    sizes.observe(box)
    sizes.observe(content)
    content.addEventListener('click', clicked)
    box.addEventListener('scroll', scrolled, { passive: true })
    box.addEventListener('scrollend', arrived, { passive: true })
    return () => {
      sizes.disconnect()
      content.removeEventListener('click', clicked)
      box.removeEventListener('scroll', scrolled)
      box.removeEventListener('scrollend', arrived)
    }
  }, [nearPx])

  return { scroller, column, toEnd, goTo }
}
