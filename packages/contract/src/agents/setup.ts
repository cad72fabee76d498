import type { ToolState } from './harness'

/** The outside programs that the application needs, in the order in which they are installed. */
export const SETUP_TOOLS = ['git', 'claude', 'uv', 'graphify', 'gh', 'codex', 'gemini'] as const
export type SetupTool = (typeof SETUP_TOOLS)[number]

export interface SetupItem extends ToolState {
  tool: SetupTool
  /**
   * "run": the engine installs it. "dialog": it opens the system's installer. "manual": only the person can install it.
   */
  how: 'run' | 'dialog' | 'manual'
  /** The command that installs the program, as the person reads it. */
  command: string | null
  note: string | null
}

export interface SetupStatus {
  /** Everything is installed, and no login is known to be missing. */
  ready: boolean
  items: SetupItem[]
  /** Login state of the Claude program. */
  login: 'done' | 'needed' | 'unknown'
}
