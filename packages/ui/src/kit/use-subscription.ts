import { useEffect, useEffectEvent } from 'react'

/** Calls `listener` for everything that `subscribe` reports. Without `subscribe` it does nothing. */
export const useSubscription = <Event, Result>(
  subscribe: ((listener: (event: Event) => Result) => () => void) | undefined,
  listener: (event: Event) => Result,
): void => {
  const hear = useEffectEvent(listener)
  useEffect(() => subscribe?.((event) => hear(event)), [subscribe])
}
