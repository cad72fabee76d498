import { type RefObject, useEffect, useEffectEvent } from 'react'
import { foreignFrameHasFocus } from '../../kit'

/** Closes a pop-up on a press outside it. A press on its `toggle` is left to that button. */
export const useAway = (
  open: boolean,
  popup: RefObject<Element | null>,
  close: () => void,
  toggle = '[data-comment-toggle]',
): void => {
  const pressed = useEffectEvent(({ target }: PointerEvent) => {
    if (target instanceof Element && (popup.current?.contains(target) || target.closest(toggle))) return
    close()
  })
  // A press into a slide's frame is seen here only as the focus going there.
  const blurred = useEffectEvent(() => foreignFrameHasFocus() && close())
  useEffect(() => {
    if (!open) return
    const listening = new AbortController()
    document.addEventListener('pointerdown', pressed, { capture: true, signal: listening.signal })
    window.addEventListener('blur', blurred, { signal: listening.signal })
    return () => listening.abort()
  }, [open])
}
