import type { TerminalView } from './terminal-view'

export interface TerminalMethods {
  /** The slot's shell, started if need be. Events after the answer carry only output that its scrollback lacks. */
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
  /** A shell ended, and not through "terminal.kill". */
  'terminal.exit': { id: string; sessionKey: string; exitCode?: number }
  /** An agent or a run button typed into the main shell. */
  'terminal.ran': { sessionKey: string }
}
