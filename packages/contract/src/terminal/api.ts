import type { TerminalView } from './terminal-view'

export interface TerminalMethods {
  /**
   * Returns the slot's shell, and starts it if necessary. Later events contain only output that is not in the returned
   * scrollback.
   */
  'terminal.open': (p: { sessionKey: string; cols: number; rows: number; slot?: number }) => {
    terminal: TerminalView
  }
  /** Types the code into the main shell and presses Return. */
  'terminal.run': (p: { sessionKey: string; code: string }) => { terminal: TerminalView }
  'terminal.input': (p: { id: string; data: string }) => { ok: true }
  'terminal.resize': (p: { id: string; cols: number; rows: number }) => { ok: true }
  'terminal.kill': (p: { id: string }) => { ok: true }
}

export interface TerminalEvents {
  'terminal.data': { id: string; sessionKey: string; data: string }
  /** A shell ended by itself, not through "terminal.kill". */
  'terminal.exit': { id: string; sessionKey: string; exitCode?: number }
  /** An agent or a run button typed into the main shell. */
  'terminal.ran': { sessionKey: string }
}
