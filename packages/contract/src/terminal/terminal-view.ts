/** Characters of output that a shell keeps. */
export const TERMINAL_SCROLLBACK_MAX = 200_000

/** Shells of one conversation. Slot 0 is the main one, which agents and run buttons use. */
export const MAX_SHELLS = 8

export interface TerminalView {
  id: string
  sessionKey: string
  /** The folder in which the shell started. */
  cwd: string
  /** The newest output; it may begin inside an escape sequence. */
  scrollback: string
  /** The shell has ended, or never started. */
  exited: boolean
  slot: number
}
