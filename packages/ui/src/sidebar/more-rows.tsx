import { useEffect, useEffectEvent, useRef } from 'react'

/** Stands behind the last row drawn while there are more, and tells when it comes into sight. */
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
