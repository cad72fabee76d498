import { useEffect, useEffectEvent, useRef } from 'react'

/** How many rows of a long list are drawn at first, and how many more each time the last one comes into view. */
export const MORE_ROWS = 50

/** Placed after the last drawn row while there are more. Calls `onSeen` when it comes into view. */
export const MoreRows = ({ onSeen }: { onSeen: () => void }) => {
  const place = useRef<HTMLLIElement>(null)
  const seen = useEffectEvent(onSeen)
  useEffect(() => {
    if (!place.current) return
    const watch = new IntersectionObserver((changes) => changes.at(-1)?.isIntersecting && seen())
    watch.observe(place.current)
    return () => watch.disconnect()
  }, [])
  return <li ref={place} aria-hidden className="h-px" />
}
