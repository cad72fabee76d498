import type { ConnectorEffect } from '@pelmoria/contract'
import { GlobeIcon, MonitorIcon, TerminalIcon, UsersIcon } from '../../kit'
import { UI } from '../../texts'

export const TEAM_MESSAGE = 'mcp__pelmoria-network__send_message'
const VAULT_FILL = 'mcp__pelmoria-browser__browser_fill_secret'
const VAULT_NEW_PASSWORD = 'mcp__pelmoria-browser__browser_fill_new_password'
const VAULT_RUN = 'mcp__pelmoria-vault__secret_run'
export const VAULT_REQUEST = 'mcp__pelmoria-vault__secret_request'

const KINDS = [
  { fits: (tool: string) => tool === TEAM_MESSAGE, label: UI.kindMessage, Icon: UsersIcon },
  { fits: (tool: string) => tool.includes('__browser_'), label: UI.kindBrowser, Icon: GlobeIcon },
  {
    fits: (tool: string) => tool.startsWith('mcp__pelmoria-terminal__'),
    label: UI.kindTerminal,
    Icon: TerminalIcon,
  },
  {
    fits: (tool: string) => tool.startsWith('mcp__pelmoria-desktop__'),
    label: UI.kindDesktop,
    Icon: MonitorIcon,
  },
]

/** The application's own tools by their area. */
export const kindOf = (tool: string) => KINDS.find(({ fits }) => fits(tool))

export const EFFECT: Record<ConnectorEffect, { label: string; strong: boolean }> = {
  read: { label: UI.effectRead, strong: false },
  change: { label: UI.effectChange, strong: true },
  send: { label: UI.effectSend, strong: true },
  delete: { label: UI.effectDelete, strong: true },
}

export const approveLabel = (tool: string): string => {
  switch (tool) {
    case VAULT_FILL:
      return UI.approveFill
    case VAULT_NEW_PASSWORD:
      return UI.approveNewPassword
    case VAULT_RUN:
      return UI.approveRun
    default:
      return UI.approve
  }
}

/** A line that does not ask yet, as a question. */
export const askLine = (line: string) => (/[?？]\s*$/.test(line) ? line : UI.askWhether(line))
