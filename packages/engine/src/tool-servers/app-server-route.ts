import type { ConversationKind } from '@pelmoria/contract'
import type { ServerTools } from '../approvals'

/**
 * The application's own tool servers, in the order in which agents see them: offered to the agents of every provider
 * ("both"), or to Claude alone.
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

/** One of them with its tools, which say what they may do unasked and how a call of them reads. */
export interface OwnServer {
  name: AppServerName
  tools: ServerTools
}

/** The person's own conversations, unlike those of guests and checks. */
export const isOwn = (kind: ConversationKind): boolean => kind === 'zun' || kind === 'project'
