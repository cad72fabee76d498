/** The number of characters of output that are kept for each shell. */
export const TERMINAL_SCROLLBACK_MAX = 200_000

/** Shells per conversation. Slot 0 is the main shell, which agents and run buttons use. */
export const MAX_SHELLS = 8

export interface TerminalView {
  id: string
  sessionKey: string
  /** The folder in which the shell started. */
  cwd: string
  /** The latest output. It may begin in the middle of an escape sequence. */
  scrollback: string
  /** The shell has ended, or failed to start. */
  exited: boolean
  slot: number
}
