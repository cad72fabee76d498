import type { ConnectorEffect } from '@pelmoria/contract'
import { GlobeIcon, MonitorIcon, TerminalIcon, UsersIcon } from '../../kit'
import { UI } from '../../texts'
import { APPROVAL_COPY } from './texts'

export const TEAM_MESSAGE = 'mcp__pelmoria-network__send_message'
const VAULT_FILL = 'mcp__pelmoria-browser__browser_fill_secret'
const VAULT_NEW_PASSWORD = 'mcp__pelmoria-browser__browser_fill_new_password'
const VAULT_RUN = 'mcp__pelmoria-vault__secret_run'
/** The question whether a folder's settings may run something. */
const FOLDER_SETTINGS = 'folder-settings'
export const VAULT_REQUEST = 'mcp__pelmoria-vault__secret_request'

const KINDS = [
  { fits: (tool: string) => tool === TEAM_MESSAGE, label: APPROVAL_COPY.kindMessage, Icon: UsersIcon },
  { fits: (tool: string) => tool.includes('__browser_'), label: APPROVAL_COPY.kindBrowser, Icon: GlobeIcon },
  {
    fits: (tool: string) => tool.startsWith('mcp__pelmoria-terminal__'),
    label: APPROVAL_COPY.kindTerminal,
    Icon: TerminalIcon,
  },
  {
    fits: (tool: string) => tool.startsWith('mcp__pelmoria-desktop__'),
    label: APPROVAL_COPY.kindDesktop,
    Icon: MonitorIcon,
  },
]

/** The label and icon of a team message, or of a browser, terminal or desktop tool; undefined for any other tool. */
export const kindOf = (tool: string) => KINDS.find(({ fits }) => fits(tool))

export const EFFECT: Record<ConnectorEffect, { label: string; strong: boolean }> = {
  read: { label: APPROVAL_COPY.effectRead, strong: false },
  change: { label: APPROVAL_COPY.effectChange, strong: true },
  send: { label: APPROVAL_COPY.effectSend, strong: true },
  delete: { label: APPROVAL_COPY.effectDelete, strong: true },
}

export const approveLabel = (tool: string): string => {
  switch (tool) {
    case VAULT_FILL:
      return UI.approveFill
    case VAULT_NEW_PASSWORD:
      return UI.approveNewPassword
    case VAULT_RUN:
      return UI.approveRun
    case FOLDER_SETTINGS:
      return UI.approveFolder
    default:
      return UI.approve
  }
}

/** Turns a line into a question, unless it is one already. */
export const askLine = (line: string) => (/[?？]\s*$/.test(line) ? line : APPROVAL_COPY.askWhether(line))
