import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'

type Props = { scroller: RefObject<HTMLElement | null>; onNear: () => void }

/** Placed where messages are left out. Calls `onNear` when the reader scrolls near. */
export const MoreMessages = ({ scroller, onNear }: Props) => {
  const place = useRef<HTMLDivElement>(null)
  const near = useEffectEvent(onNear)
  useEffect(() => {
    const box = scroller.current
    if (!place.current || !box) return
    const observer = new IntersectionObserver((seen) => seen.at(-1)?.isIntersecting && near(), {
      root: box,
      rootMargin: '800px 0px',
    })
    observer.observe(place.current)
    // At the very top, the browser would not keep the reader's place when messages are added above.
    const leaveTop = () => {
      if (box.scrollTop === 0) box.scrollTop = 1
    }
    leaveTop()
    box.addEventListener('scroll', leaveTop, { passive: true })
    return () => {
      observer.disconnect()
      box.removeEventListener('scroll', leaveTop)
    }
  }, [scroller])
  return <div ref={place} />
}
