import type { SessionView } from '@pelmoria/contract'

/** The state of a conversation in the few fields that are known without loading it. */
export interface SessionSummary extends Pick<SessionView, 'key' | 'title' | 'phase' | 'updatedAt'> {
  lastTurnFailed: boolean
  runningTool: { name: string; input: unknown } | null
}
