import { type RefObject, useEffect, useRef } from 'react'

/**
 * Returns a ref, and keeps a CSS variable at the height of its element. The variable is set on `host`, or else on the
 * body.
 */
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
