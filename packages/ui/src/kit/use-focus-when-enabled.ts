import { type RefObject, useLayoutEffect } from 'react'

/**
 * A control that is disabled while it works loses the focus. This hook gives the focus back once the control is
 * enabled, unless the person has pressed a key or clicked meanwhile. `part` is the control or an element in it.
 */
export const useFocusWhenEnabled = (part: RefObject<HTMLElement | null>, disabled = false) => {
  useLayoutEffect(() => {
    const control = part.current?.closest<HTMLElement>('button, input')
    if (!disabled || !control?.matches(':focus')) return
    const waiting = new AbortController()
    const { signal } = waiting
    const stopWaiting = (event: Event) => {
      // A key that is still held down is no new press.
      if (!(event instanceof KeyboardEvent && event.repeat)) waiting.abort()
    }
    for (const act of ['keydown', 'pointerdown', 'click']) {
      addEventListener(act, stopWaiting, { capture: true, signal })
    }
    return () => {
      // Wait for the render that enables the control.
      if (!signal.aborted)
        queueMicrotask(() => {
          if (document.activeElement === document.body) control.focus({ preventScroll: true })
        })
      waiting.abort()
    }
  }, [part, disabled])
}
