import type { DesktopShell, EngineClient, ProjectView } from '@pelmoria/contract'
import type { ComponentType, ReactNode } from 'react'
import type { RoomsApi } from '../rooms'
import type { Remote } from './remote'
import type { Route, RouteKind } from './route'

/** What the window offers to its screens and side panels. */
export interface ScreenHost {
  client: EngineClient
  shell?: DesktopShell
  /** Given where the engine is that of a PC somewhere else. There is no shell then. */
  remote?: Remote
  /** Absent where team rooms are not offered. */
  rooms?: RoomsApi
  /** The signed-in person's user id: null when signed out, undefined until that is known. */
  me?: string | null
  /** This PC's own window is "wide" at any width. */
  layout: 'wide' | 'narrow' | 'phone'
  onRoute: (route: Route) => void
  /** Leaves the screen: on a phone for the list, elsewhere for the assistant. */
  onLeave: () => void
  /** Goes back to the chat that was shown last. */
  onChat: () => void
  /** Receives the keys of the conversations that a screen shows which is no chat itself. */
  onLooking: (sessions: string[]) => void
  /** Hears whether a document lies over the messages of the room on screen. */
  onRoomCovered: (covered: boolean) => void
  /** Unfolds the sidebar, and a project in it. */
  onExpand: (projectId: string) => void
}

/** What every screen gets. */
export interface ScreenProps<Kind extends RouteKind = RouteKind> extends ScreenHost {
  route: Route<Kind>
  projects: ProjectView[]
  /** The side panels, which only the chats draw. */
  beside?: ReactNode
}

export type Screens = { [Kind in RouteKind]: ComponentType<ScreenProps<Kind>> }
