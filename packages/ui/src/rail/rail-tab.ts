import type { DesktopShell, EngineClient, ProjectView } from '@pelmoria/contract'
import type { ComponentType } from 'react'
import type { ChatContext } from '../chat'

/** What the rail knows of its conversation; every tab gets it. */
export interface RailProps {
  client: EngineClient
  shell?: DesktopShell
  chat: ChatContext
  /** None for the assistant. */
  project?: ProjectView
  /** Absent where no sub-agent can be opened. */
  openSubagent?: (id: string) => void
}

export interface RailTabStatus {
  offered: boolean
  /** Why the conversation cannot use the tab. Its button is then disabled. */
  lacking?: string
  /** The dot on the button: the tab has something to see, or work in progress. */
  mark?: 'new' | 'busy'
}

/** One tool of a conversation. An area exports it from its `entry.ts`, and `app/rail-tabs.ts` lists it. */
export interface RailTab {
  id: string
  label: string
  icon: ComponentType<{ size?: number }>
  /** A hook that runs also while the tab is closed. It may ask the engine, and call `open` from an effect. */
  useStatus(rail: RailProps, open: () => void): RailTabStatus
  /** A `lazyComponent` for all but the smallest. */
  body: ComponentType<RailProps>
}
