import type { DesktopShell, EngineClient, ProjectView } from '@pelmoria/contract'
import type { ComponentType, FunctionComponent, ReactNode } from 'react'
import type { ChatContext } from '../chat'
import type { RoomsApi } from '../rooms'

/** What the rail knows of its conversation; every tab gets it. */
export interface RailProps {
  client: EngineClient
  shell?: DesktopShell
  /** The PC on which the conversation works, unless it is this one. */
  pcName?: string
  chat: ChatContext
  /** None for the assistant. */
  project?: ProjectView
  /** Absent where no sub-agent can be opened. */
  openSubagent?: (id: string) => void
  /** Where the office's tab leads. Without it there is no such tab. */
  office?: {
    rooms?: RoomsApi
    onOpenSession: (key: string, projectId: string) => void
    onOpenZun: () => void
    onOpenOffice: () => void
  }
}

/** With a `label` or an `icon` where they depend on the page. */
interface RailTabStatus extends Partial<Pick<RailTab, 'label' | 'icon'>> {
  /** "while-open": its button goes with the open tab. */
  offered: boolean | 'while-open'
  /** Why the conversation cannot use the tab. Its button is then disabled. */
  lacking?: string
  /** The dot on the button: the tab has something to see, or work in progress. */
  mark?: 'new' | 'busy'
  /** Further tabs that come and go with the tab's data. Their buttons follow its own. */
  followers?: readonly TabLook[]
}

export interface TabBodyProps extends RailProps {
  /** For a body that several tabs share. */
  tabId: string
  /** The rail's buttons for this tab: pop out, wider, close. For a tab with `ownHeader` to place. */
  actions: ReactNode
  /** What the tab was opened to show, if it opened by itself. */
  focus?: string
}

export interface ToolButtonProps {
  client: EngineClient
  chat: ChatContext
}

/** What a tool gets in a panel window, where there is no chat. */
export interface PanelBodyProps {
  client: EngineClient
  shell?: DesktopShell
  sessionKey: string
  /** The project's name, or the assistant's. */
  title: string
}

/**
 * What keeps a tab from opening by itself: any open tab, a tab with a `layout`, its own panel window, or besides that
 * window a save of its own, whose report comes after the person has closed it.
 */
export type Unless = 'any-open' | 'wide-open' | 'popped-out' | 'own-save'

/** Without a condition it counts as the person's wish, and a narrow window scrolls to the tab. */
export type OpenTab = (unless?: Unless, focus?: string) => void

/** One tool of a conversation. An area exports it from its `entry.ts`, and `app/rail-tabs.ts` lists it. */
export interface RailTab {
  id: string
  label: string
  /** Stands in the section's header in place of the label. */
  heading?: string
  icon: ComponentType<{ size?: number }>
  /**
   * Either puts the rail into wide mode. A "bottom" tab also stays below the others, at a fixed share of the height,
   * and is never pushed out. The body fills its section and scrolls by itself.
   */
  layout?: 'wide' | 'bottom'
  /** The body draws the header, with its `actions`. It is shown only once the conversation has a key. */
  ownHeader?: boolean
  /** The body takes the keys by itself when the person opens the tab. */
  takesKeys?: boolean
  /**
   * A hook that runs also while the tab is closed. It may ask the engine, and call `open` from an effect. `grow` widens
   * the rail by so many pixels, if it is on screen.
   */
  useStatus(rail: RailProps, open: OpenTab, grow: (pixels: number) => void): RailTabStatus
  /** A `lazyComponent` for all but the smallest. */
  body: FunctionComponent<TabBodyProps>
  /** What stays in the rail while the tab is in its panel window. */
  outBody?: FunctionComponent<TabBodyProps>
  /** Opens the tool over the chat. Stands in the header of a chat that has no room for the rail. */
  button?: FunctionComponent<ToolButtonProps>
  /** What its panel window shows. With it the tab can pop out; its id must then be one of `PANEL_TOOLS`. */
  panel?: FunctionComponent<PanelBodyProps>
}

/** All that the rail needs to show a tab. */
export type TabLook = Omit<RailTab, 'useStatus' | 'button'>

export type OfferedTab = TabLook & RailTabStatus
