import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'

type Props = { scroller: RefObject<HTMLElement | null>; onNear: () => void }

/** Stands where older messages are left out, and tells when the reader comes near. */
export const OlderMessages = ({ scroller, onNear }: Props) => {
  const place = useRef<HTMLDivElement>(null)
  const near = useEffectEvent(onNear)
  useEffect(() => {
    if (!place.current) return
    const watch = new IntersectionObserver(([entry]) => entry?.isIntersecting && near(), {
      root: scroller.current,
      rootMargin: '800px 0px 0px',
    })
    watch.observe(place.current)
    return () => watch.disconnect()
  }, [scroller])
  return <div ref={place} />
}
