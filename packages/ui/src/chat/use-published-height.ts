import { type RefObject, useEffect, useRef } from 'react'

/** Keeps a style variable at an element's height: on `host`, or else on the page. Null publishes nothing. */
export const usePublishedHeight = (variable: string | null, host?: RefObject<HTMLElement | null>) => {
  const element = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const measured = element.current
    if (!variable || !measured) return
    const { style } = host?.current ?? document.documentElement
    const sizes = new ResizeObserver(() => style.setProperty(variable, `${measured.offsetHeight}px`))
    sizes.observe(measured)
    return () => {
      sizes.disconnect()
      style.removeProperty(variable)
    }
  }, [variable, host])
  return element
}
