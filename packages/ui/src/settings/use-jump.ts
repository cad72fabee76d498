import { type UIEvent, useEffect, useRef, useState } from 'react'
import { motionOk } from '../kit'
import { headingId } from './settings-section'

/**
 * Leads the view and the keyboard to a section of `column`, and tells which one is in view. Sections appear and grow as
 * their answers come, so the heading is followed until the person does something else.
 */
export const useJump = (sectionIds: readonly string[]) => {
  const column = useRef<HTMLDivElement>(null)
  const [current = sectionIds[0], setCurrent] = useState<string>()
  const stopFollowing = useRef<() => void>(undefined)
  useEffect(() => () => stopFollowing.current?.(), [])

  const jump = (sectionId: string) => {
    stopFollowing.current?.()
    setCurrent(sectionId)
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
      stopFollowing.current = undefined
    }
    for (const input of ['wheel', 'pointerdown', 'keydown']) {
      addEventListener(input, stop, { capture: true, passive: true, signal: following.signal })
    }
    stopFollowing.current = stop
  }

  const onScroll = ({ currentTarget: view }: UIEvent) => {
    // The last sections cannot reach the top of the view.
    if (!stopFollowing.current) setCurrent(sectionAtTop(view, sectionIds))
  }

  return { column, current, jump, onScroll }
}

const sectionAtTop = (view: Element, sectionIds: readonly string[]) => {
  if (view.scrollTop + view.clientHeight >= view.scrollHeight - 1) return sectionIds.at(-1)
  const line = view.getBoundingClientRect().top + view.clientHeight / 4
  return sectionIds.findLast((id) => {
    const section = document.getElementById(id)
    return section && section.getBoundingClientRect().top < line
  })
}
