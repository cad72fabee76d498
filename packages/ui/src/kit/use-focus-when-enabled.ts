import { type RefObject, useLayoutEffect } from 'react'

/**
 * A control that is disabled, as while it works, loses the focus. It takes it back afterwards, unless the person has done
 * something else by then. The ref is to the control or to what is in it.
 */
export const useFocusWhenEnabled = (part: RefObject<HTMLElement | null>, disabled = false) => {
  useLayoutEffect(() => {
    const control = part.current?.closest<HTMLElement>('button, input')
    if (!disabled || !control?.matches(':focus')) return
    const waiting = new AbortController()
    const { signal } = waiting
    const leave = (event: Event) => {
      if (!(event instanceof KeyboardEvent && event.repeat)) waiting.abort()
    }
    for (const act of ['keydown', 'pointerdown', 'click']) {
      addEventListener(act, leave, { capture: true, signal })
    }
    return () => {
      // Once the render that enables it is complete.
      if (!signal.aborted)
        queueMicrotask(() => {
          if (document.activeElement === document.body) control.focus({ preventScroll: true })
        })
      waiting.abort()
    }
  }, [part, disabled])
}
