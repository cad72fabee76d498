import { type RefObject, useLayoutEffect } from 'react'

/**
 * A control that is disabled, as while it works, loses the focus. It takes it back afterwards, unless something else has
 * it by then. The ref is to the control or to what is in it.
 */
export const useFocusWhenEnabled = (part: RefObject<HTMLElement | null>, disabled = false) => {
  useLayoutEffect(() => {
    const control = part.current?.closest<HTMLElement>('button, input')
    if (!disabled || !control?.matches(':focus')) return
    return () =>
      // Once the render that enables it is complete.
      queueMicrotask(() => {
        if (document.activeElement === document.body) control.focus({ preventScroll: true })
      })
  }, [part, disabled])
}
