import { type SetStateAction, useCallback, useEffect, useEffectEvent, useReducer, useRef } from 'react'
import type { RemoteNav } from '../routes/remote'
import type { Route } from '../routes/route'
import { navigate, START } from './navigation'

/** The current route and the state of the list sheet. With `nav`, both are synchronised with the browser's history. */
export const useNavigation = (nav: RemoteNav | undefined) => {
  const [{ route, sheet, before }, move] = useReducer(navigate, START)
  const setRoute = useCallback((route: SetStateAction<Route>) => move({ route }), [])

  const report = useEffectEvent(() => nav?.onChange({ route, sheet }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change is reported
  useEffect(() => report(), [route, sheet])

  const request = nav?.request
  const applied = useRef(request?.seq)
  useEffect(() => {
    if (!request || request.seq === applied.current) return
    applied.current = request.seq
    move(request)
  }, [request])

  return {
    route,
    setRoute,
    sheet,
    setSheet: (sheet: boolean) => move({ sheet }),
    /** Goes one step back if the list is the previous entry, so that the history does not grow. */
    toList: () => (before === 'home' && nav ? history.back() : setRoute({ kind: 'home' })),
  }
}
