import { type RefObject, useLayoutEffect, useState } from 'react'

/** When a panel closes with the focus inside, hands the focus back to where it was when the panel opened. */
export const useFocusReturn = (panel: RefObject<HTMLElement | null>) => {
  const [opener] = useState(() => document.activeElement)
  useLayoutEffect(() => {
    const element = panel.current
    return () => {
      if (!element?.contains(document.activeElement) || !isFocusable(opener)) return
      opener.focus()
      if (document.activeElement === opener) return
      // What the panel lay over takes the focus only once the panel has gone.
      queueMicrotask(() => document.activeElement === document.body && opener.focus())
    }
  }, [panel, opener])
}

const isFocusable = (element: Element | null): element is HTMLElement | SVGElement =>
  element instanceof HTMLElement || element instanceof SVGElement
