import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useRef } from 'react'
import { useSubscription } from '../kit'
import type { Route } from '../routes/route'

/** Returns a function that gives the route of the last chat, or the assistant's if there is none. */
export const useLastChat = (client: EngineClient, route: Route): (() => Route) => {
  const last = useRef<Route<'session'>>(undefined)
  useEffect(() => {
    if (route.kind === 'session') last.current = route
    if (route.kind === 'zun') last.current = undefined
  }, [route])
  useSubscription(client.onEvent, (event) => {
    if (event.type === 'session.removed' && event.key === last.current?.key) last.current = undefined
  })
  return () => last.current ?? { kind: 'zun' }
}
