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
  // A press inside a slide's frame sends no event to this window. Only the change of focus shows it.
  const blurred = useEffectEvent(() => foreignFrameHasFocus() && close())
  useEffect(() => {
    if (!open) return
    const listening = new AbortController()
    document.addEventListener('pointerdown', pressed, { capture: true, signal: listening.signal })
    window.addEventListener('blur', blurred, { signal: listening.signal })
    return () => listening.abort()
  }, [open])
}
