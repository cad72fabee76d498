import type { ConversationKind } from '@pelmoria/contract'
import type { ServerTools } from '../approvals'

/**
 * Our own tool servers, in the order in which agents see them. "both": for the agents of every provider. "claude": only
 * for Claude.
 */
export const APP_SERVER_ROUTE = {
  'pelmoria-network': 'claude',
  'pelmoria-browser': 'both',
  'pelmoria-ui': 'both',
  google: 'both',
  'pelmoria-terminal': 'both',
  'pelmoria-desktop': 'both',
  'pelmoria-image': 'both',
  'pelmoria-tax': 'both',
  'pelmoria-rooms': 'both',
  'pelmoria-room-answer': 'claude',
  'pelmoria-projects': 'both',
  'pelmoria-modes': 'claude',
  'pelmoria-automations': 'claude',
  'pelmoria-vault': 'claude',
  'pelmoria-dispatch': 'claude',
  'pelmoria-coordinator': 'both',
} as const

export type AppServerName = keyof typeof APP_SERVER_ROUTE

/**
 * One of our servers with its tools. Each tool declares what it may do without asking and how its card describes a
 * call.
 */
export interface OwnServer {
  name: AppServerName
  tools: ServerTools
}

/** Whether the conversation is the person's own. Those of guests and of built-in checks are not. */
export const isOwn = (kind: ConversationKind): boolean => kind === 'zun' || kind === 'project'
