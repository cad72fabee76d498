import { useLayoutEffect, useRef } from 'react'
import { motionOk } from '../kit'

/** Within this distance of the end, the reader counts as being there. */
const NEAR_PX = 80

/** Events with which the person may begin to scroll. */
const ACTIONS = ['wheel', 'pointerdown', 'keydown']

/** Returns the new scroll position. */
const scrollToEnd = (box: HTMLElement): number => {
  box.scrollTo(0, box.scrollHeight)
  return box.scrollTop
}

const scrollTo = (element: Element) =>
  element.scrollIntoView({ block: 'start', behavior: motionOk() ? 'smooth' : 'instant' })

/** Keeps a scrolled column at its end while it grows, as long as the reader is there. */
export const useStickToEnd = (nearPx = NEAR_PX) => {
  const scroller = useRef<HTMLDivElement>(null)
  const column = useRef<HTMLDivElement>(null)
  /** `readsBack` is true after the reader has scrolled up. `top` is the last scroll position. */
  const reader = useRef({ atEnd: true, readsBack: false, top: 0 })
  /** The element that the view is scrolling to. */
  const goal = useRef<Element>(undefined)

  const toEnd = () => {
    Object.assign(reader.current, { atEnd: true, readsBack: false })
    if (scroller.current) reader.current.top = scrollToEnd(scroller.current)
  }
  const unstick = () => {
    reader.current.atEnd = false
  }
  const goTo = (element: Element) => {
    const box = scroller.current
    const remaining = box ? box.scrollHeight - box.clientHeight - box.scrollTop : 0
    // If the element is already in view at the end, nothing scrolls, and no "scrollend" would arrive.
    const isThere =
      box && remaining < 1 && element.getBoundingClientRect().top >= box.getBoundingClientRect().top
    if (!isThere) {
      Object.assign(reader.current, { atEnd: false, readsBack: true })
      goal.current = element
    }
    scrollTo(element)
  }

  useLayoutEffect(() => {
    const box = scroller.current
    const content = column.current
    if (!box || !content) return
    reader.current.top = box.scrollTop
    const scrolled = () => {
      // Compare `scrollTop` and not the distance from the end, which also changes when the content grows.
      const { scrollTop: top } = box
      const up = reader.current.top - top
      const movedUp = up >= 1 // a smaller difference is a rounding error at some zoom levels
      if (movedUp || up < 0) reader.current.top = top
      if (goal.current) return
      if (box.scrollHeight - box.clientHeight - top <= nearPx)
        Object.assign(reader.current, { atEnd: true, readsBack: false })
      else if (movedUp) Object.assign(reader.current, { atEnd: false, readsBack: true })
    }
    const forgetGoal = () => {
      goal.current = undefined
    }
    const onScrollEnd = () => {
      forgetGoal()
      scrolled()
    }
    const sizes = new ResizeObserver(() => {
      // Scrolling now would change the text that the person is selecting.
      if (content.matches(':active')) return
      // The reader stays at the end, even if the browser has scrolled up because the column became shorter.
      if (reader.current.atEnd) reader.current.top = scrollToEnd(box)
      // Text that is drawn above the target has moved it, so scroll there again.
      else if (goal.current) scrollTo(goal.current)
    })
    // When the reader unfolds something, the control must stay in place: do not scroll to the new end.
    const clicked = (event: Event) => {
      if ((event.target as Element).closest('[aria-expanded]')) reader.current.atEnd = false
    }
    sizes.observe(box)
    sizes.observe(content)
    content.addEventListener('click', clicked)
    box.addEventListener('scroll', scrolled, { passive: true })
    box.addEventListener('scrollend', onScrollEnd, { passive: true })
    for (const type of ACTIONS) box.addEventListener(type, forgetGoal, { passive: true })
    return () => {
      sizes.disconnect()
      content.removeEventListener('click', clicked)
      box.removeEventListener('scroll', scrolled)
      box.removeEventListener('scrollend', onScrollEnd)
      for (const type of ACTIONS) box.removeEventListener(type, forgetGoal)
    }
  }, [nearPx])

  /**
   * Whether the reader has scrolled up. Being away from the end does not mean that: unfolding something also moves the
   * end.
   */
  const readsBack = () => reader.current.readsBack

  return { scroller, column, toEnd, unstick, goTo, readsBack }
}
