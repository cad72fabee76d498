import type { DesktopShell, EngineClient, ProjectView } from '@pelmoria/contract'
import type { ComponentType } from 'react'
import type { Route, RouteKind } from './route'

/** What every screen gets. */
export interface ScreenProps<Kind extends RouteKind = RouteKind> {
  client: EngineClient
  shell?: DesktopShell
  route: Route<Kind>
  onRoute: (route: Route) => void
  projects: ProjectView[]
}

export type Screens = { [Kind in RouteKind]: ComponentType<ScreenProps<Kind>> }
