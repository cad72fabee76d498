import { useLayoutEffect, useRef } from 'react'

/**
 * Moves the focus, and with it the scroll position, from the list into the view that covers it, and later back to the
 * control that opened the view. Leaves the focus alone while it is outside the panel.
 */
export const useViewFocus = (covering: unknown) => {
  const list = useRef<HTMLDivElement>(null)
  const view = useRef<HTMLDivElement>(null)
  const opener = useRef<Element | null>(null)

  useLayoutEffect(() => {
    const focused = document.activeElement
    const mayMoveFocus = focused === document.body || list.current?.parentElement?.contains(focused)
    if (covering) {
      opener.current ??= focused
      if (mayMoveFocus) view.current?.focus({ preventScroll: true })
      view.current?.firstElementChild?.scrollIntoView({ block: 'nearest' })
    } else if (opener.current) {
      const back = list.current?.contains(opener.current)
        ? opener.current
        : list.current?.querySelector('button')
      if (mayMoveFocus && back instanceof HTMLElement) back.focus()
      opener.current = null
    }
  }, [covering])

  return { list, view }
}
