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

/** One tool of a conversation. */
export interface RailTab {
  id: string
  label: string
  icon: ComponentType<{ size?: number }>
  offered: (rail: RailProps) => boolean
  /** Why the conversation cannot use the tool, or null. */
  lacking?: (rail: RailProps) => string | null
  /** Something in the tab is worth a look. */
  marked?: (rail: RailProps) => boolean
  /** Something in the tab is at work. */
  busy?: (rail: RailProps) => boolean
  body: ComponentType<RailProps>
}
