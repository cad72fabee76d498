import type { DesktopShell, EngineClient, ProjectView } from '@pelmoria/contract'
import type { ComponentType, ReactNode } from 'react'
import type { RoomsApi } from '../rooms'
import type { Remote } from './remote'
import type { Route, RouteKind } from './route'

/** What the window offers to its screens and side panels. */
export interface ScreenHost {
  client: EngineClient
  shell?: DesktopShell
  /** Present when the engine runs on another PC. `shell` is absent then. */
  remote?: Remote
  /** Absent where team rooms are not offered. */
  rooms?: RoomsApi
  /** The signed-in person's user id: null when signed out, undefined until that is known. */
  me?: string | null
  /** Always "wide" in this PC's own window. */
  layout: 'wide' | 'narrow' | 'phone'
  onRoute: (route: Route) => void
  /** Leaves the screen: for the list on a phone, for the assistant elsewhere. */
  onLeave: () => void
  /** Returns to the chat that was shown last. */
  onChat: () => void
  /** For a screen with a chat in it, such as the radar: reports the keys of the conversations that it shows. */
  onSessionsShown: (sessions: string[]) => void
  /** Reports whether a document covers the messages of the room on screen. */
  onRoomCovered: (covered: boolean) => void
  /** Unfolds the sidebar, and a project in it. */
  onExpand: (projectId: string) => void
}

/** The props of every screen. */
export interface ScreenProps<Kind extends RouteKind = RouteKind> extends ScreenHost {
  route: Route<Kind>
  projects: ProjectView[]
  /** The side panels, which only the chats draw. */
  beside?: ReactNode
}

export type Screens = { [Kind in RouteKind]: ComponentType<ScreenProps<Kind>> }
