import type { ToolState } from './harness'

/** The outside programs that the application needs, in the order in which they are installed. */
export const SETUP_TOOLS = ['git', 'claude', 'uv', 'graphify', 'gh', 'codex', 'gemini'] as const
export type SetupTool = (typeof SETUP_TOOLS)[number]

export interface SetupItem extends ToolState {
  tool: SetupTool
  /** The engine installs it; it opens the system's own installer; only the person can. */
  how: 'run' | 'dialog' | 'manual'
  /** The command that installs it, as the person reads it. */
  command: string | null
  note: string | null
}

export interface SetupStatus {
  /** Everything is installed, and no login is known to be missing. */
  ready: boolean
  items: SetupItem[]
  /** Of the Claude program. */
  login: 'done' | 'needed' | 'unknown'
}
