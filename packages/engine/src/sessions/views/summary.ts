import type { SessionView } from '@pelmoria/contract'

/** How a conversation stands, in the few fields that are known without reading it. */
export interface SessionSummary extends Pick<SessionView, 'key' | 'title' | 'phase' | 'updatedAt'> {
  lastTurnFailed: boolean
  runningTool: { name: string; input: unknown } | null
}
