import { useEffect, useEffectEvent } from 'react'

/** Calls `listener` for each such event of the window. With `capture`, before the elements on the page get it. */
export const useWindowEvent = <Type extends keyof WindowEventMap>(
  type: Type,
  listener: (event: WindowEventMap[Type]) => void,
  capture = false,
): void => {
  const handle = useEffectEvent(listener)
  useEffect(() => {
    const hear = (event: WindowEventMap[Type]) => handle(event)
    addEventListener(type, hear, capture)
    return () => removeEventListener(type, hear, capture)
  }, [type, capture])
}
