import type { GithubRemote } from '../agents/github'
import type { ToolSwitch } from '../tool-servers/tool-switch'

export interface Project {
  id: string
  name: string
  dir: string
  createdAt: number
  starred: boolean
  urgent: boolean
}

/** The tools that the conversations of a project, or the assistant, may use. */
export interface ToolsView {
  id: string
  name: string
  dir: string
  /** The folder no longer exists. */
  missing: boolean
  github: GithubRemote | null
  /** Last activity in any of the project's conversations. */
  lastActiveAt: number | null
  tools: ToolSwitch[]
  /** `claudeAi`: the connectors of the person's Claude account are enabled. */
  connectors: { claudeAi: boolean }
}

export interface ProjectView extends ToolsView {
  starred: boolean
  urgent: boolean
  /** The conversation that manages the project. */
  pmSessionKey?: string | null
}
