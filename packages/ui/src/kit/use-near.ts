import { useEffect, useRef, useState } from 'react'

const NEAR_MARGIN = '400px'

/** Whether the element with `ref` is near the visible part of the `data-near-root` around it. */
export const useNear = <Box extends Element = HTMLDivElement>() => {
  const ref = useRef<Box>(null)
  const [near, setNear] = useState(typeof IntersectionObserver === 'undefined')
  useEffect(() => {
    if (!ref.current || typeof IntersectionObserver === 'undefined') return
    const observer = new IntersectionObserver((entries) => setNear(entries.at(-1)?.isIntersecting ?? false), {
      root: ref.current.closest('[data-near-root]'),
      rootMargin: NEAR_MARGIN,
    })
    observer.observe(ref.current)
    return () => observer.disconnect()
  }, [])
  return { ref, near }
}
