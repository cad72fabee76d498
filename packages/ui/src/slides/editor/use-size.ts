import { useLayoutEffect, useRef, useState } from 'react'

/** The inner size of the element that gets `ref`; 0 by 0 until it is laid out. */
export const useSize = <Box extends Element = HTMLDivElement>() => {
  const ref = useRef<Box>(null)
  const [size, setSize] = useState({ width: 0, height: 0 })
  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element
      setSize((last) => (last.width === width && last.height === height ? last : { width, height }))
    }
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [])
  return { ref, ...size }
}
