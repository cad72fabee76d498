import type { ReactNode } from 'react'
import type { Route } from './route'

/** A route, and whether the sidebar lies over its screen as a sheet. */
export type Place = { route: Route; sheet: boolean }

/** Ties the routes to a browser's history. */
export interface RemoteNav {
  onChange: (place: Place) => void
  /** What the history asks for. A new `seq` applies it. */
  request: Place & { seq: number }
}

/** Given to pages that drive the engine of a PC from somewhere else. */
export interface Remote {
  pcName: string
  /** Tells how the connection stands. */
  statusLine: ReactNode
  /** The line is down, so that what is on screen may be out of date. */
  stale?: boolean
  pcPicker: ReactNode
  /** Takes the place of the settings, which belong to the PC itself. */
  settings: (onBack: () => void) => ReactNode
  nav?: RemoteNav
}
