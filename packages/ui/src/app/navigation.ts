import type { SetStateAction } from 'react'
import type { Place } from '../routes/remote'
import type { Route, RouteKind } from '../routes/route'

export interface Navigation extends Place {
  /** The kind of the route before this one. */
  before?: RouteKind
}

/** A new route, opening or closing the sidebar's sheet, or both. */
export type Move = { route?: SetStateAction<Route>; sheet?: boolean }

export const START: Navigation = { route: { kind: 'zun' }, sheet: false }

/**
 * Choosing a route closes the sidebar's sheet, even if that route is on screen already. An updater function that
 * returns the current route does not.
 */
export const navigate = (now: Navigation, move: Move): Navigation => {
  const route = typeof move.route === 'function' ? move.route(now.route) : (move.route ?? now.route)
  if (route !== now.route) return { route, sheet: false, before: now.route.kind }
  const sheet = move.sheet ?? (typeof move.route === 'function' && now.sheet)
  return sheet === now.sheet ? now : { ...now, sheet }
}
