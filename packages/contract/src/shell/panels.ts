import type { Channels } from './channels'

/** The tools that can open in a window of their own. "slides" is the audience's view of a presentation. */
export const PANEL_TOOLS = ['image', 'doc', 'canvas', 'video', 'slides', 'slides-editor'] as const
export type PanelTool = (typeof PANEL_TOOLS)[number]

export const PANEL_TITLE_MAX = 100
export const DECK_NAME = /^[a-z0-9-]{1,40}$/

/** A panel window. Each tool of a conversation has at most one. */
export interface PanelRef {
  tool: PanelTool
  sessionKey: string
}

export interface PanelSelf extends PanelRef {
  title: string
}

export const isPanelTool = (value: unknown): value is PanelTool => PANEL_TOOLS.includes(value as PanelTool)

export const isSessionKey = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w:.-]{1,160}$/.test(value)

export const readPanelRef = (tool: unknown, sessionKey: unknown): PanelRef | null =>
  isPanelTool(tool) && isSessionKey(sessionKey) ? { tool, sessionKey } : null

export interface ShellPanels {
  /** Opens the window, or focuses it if it is open. Null when the request is refused. */
  open(tool: PanelTool, sessionKey: string, title: string): Promise<'opened' | 'focused' | null>
  focus(tool: PanelTool, sessionKey: string): Promise<boolean>
  list(): Promise<PanelRef[]>
  /** Closes the panel window that calls this. */
  returnToRail(): Promise<boolean>
  /** The panel that the calling window shows; null in the main window. */
  self(): Promise<PanelSelf | null>
  /** Sends a deck to an open slide editor. The editor gets an `onPicked` event and reads the deck with `takePick`. */
  pick(tool: PanelTool, sessionKey: string, deck: string): Promise<boolean>
  takePick(): Promise<string | null>
  onPicked(listener: () => void): () => void
  onChange(listener: (open: PanelRef[]) => void): () => void
}

export const PANEL_CHANNELS: Channels<ShellPanels> = {
  open: ['request', 'shell:openPanel'],
  focus: ['request', 'shell:focusPanel'],
  list: ['request', 'shell:panels'],
  returnToRail: ['request', 'shell:returnPanel'],
  self: ['request', 'shell:panelSelf'],
  pick: ['request', 'shell:pickPanel'],
  takePick: ['request', 'shell:takePanelPick'],
  onPicked: ['push', 'shell:panelPicked'],
  onChange: ['push', 'shell:panelsChanged'],
}
