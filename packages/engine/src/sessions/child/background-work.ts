import { PERSON } from '../../approvals'
import type { SessionState } from '../state/session-state'

/** Background tasks that have not changed for this long no longer keep the child from being closed. */
const FRESH_MS = 2 * 60 * 60_000

export const hasRunningSubagents = ({ key, liveChild, deps }: SessionState): boolean =>
  liveChild !== null && deps.tables.background.anyRunning(key, liveChild)

export const workingInBackground = (session: SessionState): boolean =>
  hasRunningSubagents(session) ||
  (session.backgroundTasks > 0 && session.deps.clock.now() - session.ownWorkAt < FRESH_MS)

/**
 * The agent has background tasks or scheduled wake-ups and will report on them. Only Claude starts such reports by
 * itself.
 */
export const willReport = (session: SessionState): boolean =>
  session.providerId === 'claude' &&
  (session.plansToWake ||
    hasRunningSubagents(session) ||
    session.childState.run.background.length > 0 ||
    session.childState.run.reportDue)

/** Marks the child's sub-agents and workflows as stopped, since they ended with it. */
export const settleBackground = (session: SessionState, childId: string | null): void => {
  const { key, deps } = session
  if (childId === null) return
  if (deps.tables.background.markChildTasksStopped(key, childId, deps.clock.now())) session.refreshView()
}

/** Records the origin of a new sub-agent or workflow, which decides what its tool calls may do. */
export const markBackgroundOrigin = (session: SessionState, id: string): void => {
  const { origin } = session
  if (origin === PERSON) return
  session.historyState.setAgentOrigin(id, origin)
  session.childState.networkAgentStarted(id)
}

/**
 * Records the origin of new background tasks, including shell commands: when one ends, it wakes the agent under this
 * origin.
 */
export const markTaskOrigins = (session: SessionState, ids: readonly string[]): void => {
  const { origin, childState, historyState, networkAgents } = session
  if (origin === PERSON) return
  for (const id of ids) {
    if (!childState.run.background.includes(id) && !networkAgents.has(id))
      historyState.setAgentOrigin(id, origin)
  }
}
