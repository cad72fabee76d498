import type { ReactNode } from 'react'
import type { Route } from './route'

/** A route, and whether the sidebar lies over its screen as a sheet. */
export type Place = { route: Route; sheet: boolean }

/** Synchronises the routes with the browser's history. */
export interface RemoteNav {
  onChange: (place: Place) => void
  /** The place that the browser's history asks for. It is applied when `seq` changes. */
  request: Place & { seq: number }
}

/** For pages that control the engine of another PC. */
export interface Remote {
  pcName: string
  /** The state of the connection. */
  statusLine: ReactNode
  /** The connection is down, so what is on screen may be out of date. */
  stale?: boolean
  pcPicker: ReactNode
  /** The screen that replaces the settings, which can only be changed on the PC itself. */
  settings: (onBack: () => void) => ReactNode
  nav?: RemoteNav
}
