import { type RefObject, useEffect, useRef } from 'react'

/** Keeps a style variable at an element's height: on `host`, or else on the page. Null publishes nothing. */
export const usePublishedHeight = (variable: string | null, host?: RefObject<HTMLElement | null>) => {
  const element = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const measured = element.current
    if (!variable || !measured) return
    // Any variable that changes on the root element has the browser style the whole page anew.
    const { style } = host?.current ?? document.body
    const sizes = new ResizeObserver(() => style.setProperty(variable, `${measured.offsetHeight}px`))
    sizes.observe(measured)
    return () => {
      sizes.disconnect()
      style.removeProperty(variable)
    }
  }, [variable, host])
  return element
}
