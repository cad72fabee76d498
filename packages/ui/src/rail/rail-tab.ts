import type { DesktopShell, EngineClient, ProjectView } from '@pelmoria/contract'
import type { ComponentType, FunctionComponent, ReactNode } from 'react'
import type { ChatContext } from '../chat'
import type { RoomsApi } from '../rooms'

/** What every tab receives about its conversation. */
export interface RailProps {
  client: EngineClient
  shell?: DesktopShell
  /** The PC that runs the conversation, unless it is this one. */
  pcName?: string
  chat: ChatContext
  /** The assistant's conversation has no project. */
  project?: ProjectView
  /** Absent where no sub-agent can be opened. */
  openSubagent?: (id: string) => void
  /** What the office tab needs. Without it, the tab is not offered. */
  office?: {
    rooms?: RoomsApi
    onOpenSession: (key: string, projectId: string) => void
    onOpenZun: () => void
    onOpenOffice: () => void
  }
}

/** A `label` or `icon` replaces that of the tab. */
interface RailTabStatus extends Partial<Pick<RailTab, 'label' | 'icon'>> {
  /** "while-open": the button is shown only while the tab is open. */
  offered: boolean | 'while-open'
  /** Why the conversation cannot use the tab. Its button is then disabled. */
  lacking?: string
  /** The dot on the button: the tab has something to see, or work in progress. */
  mark?: 'new' | 'busy'
  /** Further tabs, such as one per installed mod. Their buttons come after this tab's button. */
  followers?: readonly TabLook[]
}

export interface TabBodyProps extends RailProps {
  /** The tab's id, for a body that several tabs share. */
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

/** The props of a tool in a panel window, where there is no chat. */
export interface PanelBodyProps {
  client: EngineClient
  shell?: DesktopShell
  sessionKey: string
  /** The project's name, or the assistant's. */
  title: string
}

/**
 * Conditions under which a tab does not open by itself: any tab is open, a tab with a `layout` is open, or the tab is
 * in its own panel window. "own-save" is like "popped-out", and also keeps a tab closed that the person has just
 * closed, since its last save is reported only then.
 */
export type Unless = 'any-open' | 'wide-open' | 'popped-out' | 'own-save'

/** Leave out `unless` when the person asks for the tab: it then always opens and is scrolled into view. */
export type OpenTab = (unless?: Unless, focus?: string) => void

/** One tool of a conversation. An area exports it from its `entry.ts`, and `app/rail-tabs.ts` lists it. */
export interface RailTab {
  id: string
  label: string
  /** Replaces the label in the section's header. */
  heading?: string
  icon: ComponentType<{ size?: number }>
  /**
   * With either layout, the tab puts the rail into wide mode, and its body fills the section and scrolls by itself. A
   * "bottom" tab also stays below the others, at a fixed share of the height, and never closes to make room.
   */
  layout?: 'wide' | 'bottom'
  /** The body draws the header and places its `actions`. The body is shown only once the conversation has a key. */
  ownHeader?: boolean
  /** The body takes the keyboard focus itself when the person opens the tab. */
  takesKeys?: boolean
  /**
   * A hook that also runs while the tab is closed. It may call the engine, and it may call `open` from an effect.
   * `grow` widens a visible rail by that many pixels.
   */
  useStatus(rail: RailProps, open: OpenTab, grow: (pixels: number) => void): RailTabStatus
  /** A `lazyComponent`, except for very small bodies. */
  body: FunctionComponent<TabBodyProps>
  /** Shown in the rail while the tab is in its panel window. */
  outBody?: FunctionComponent<TabBodyProps>
  /** Shown in the chat's header when there is no room for the rail. It opens the tool over the chat. */
  button?: FunctionComponent<ToolButtonProps>
  /** The content of its panel window. Only a tab with `panel` can pop out; its id must then be one of `PANEL_TOOLS`. */
  panel?: FunctionComponent<PanelBodyProps>
}

/** All that the rail needs to show a tab. */
export type TabLook = Omit<RailTab, 'useStatus' | 'button'>

export type OfferedTab = TabLook & RailTabStatus
