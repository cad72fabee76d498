import { type RefObject, useEffect, useRef } from 'react'

/** Sets a CSS variable to an element's height, on `host` or else on the body. Null as name sets nothing. */
export const usePublishedHeight = (variable: string | null, host?: RefObject<HTMLElement | null>) => {
  const element = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const measured = element.current
    if (!variable || !measured) return
    // A variable that changes on the root element would make the browser restyle the whole page.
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
