import type { SessionState } from '../state/session-state'

/** Work that has not changed for this long no longer keeps a child. */
const FRESH_MS = 2 * 60 * 60_000

export const runningSubagents = ({ key, liveChild, deps }: SessionState): boolean =>
  liveChild !== null && deps.tables.background.anyRunning(key, liveChild)

export const workingInBackground = (session: SessionState): boolean =>
  runningSubagents(session) ||
  (session.backgroundTasks > 0 && session.deps.clock.now() - session.ownWorkAt < FRESH_MS)

/**
 * After its answer, the child has left something in the background or planned it, and will tell what came of it. Only
 * Claude speaks again by itself.
 */
export const owesWord = (session: SessionState): boolean =>
  session.providerId === 'claude' &&
  (session.plansToWake ||
    runningSubagents(session) ||
    session.childState.background.length > 0 ||
    session.childState.reportDue)

/** Whatever the child had started ended with it. */
export const settleBackground = (session: SessionState, childId: string | null): void => {
  const { key, deps } = session
  if (childId === null) return
  if (deps.tables.background.stopOfChild(key, childId, deps.clock.now())) session.refreshView()
}

/** Remembers whom a new sub-agent or workflow acts for, so that its tool calls are judged by that. */
export const markBackgroundOrigin = (session: SessionState, id: string): void => {
  const { origin } = session
  if (origin === false) return
  session.historyState.setAgentOrigin(id, origin)
  session.childState.networkAgentStarted(id)
}

/** The same for all its tasks, commands too: their news wakes the agent later. */
export const markTaskOrigins = (session: SessionState, ids: readonly string[]): void => {
  const { origin, childState, historyState, networkAgents } = session
  if (origin === false) return
  for (const id of ids) {
    if (!childState.background.includes(id) && !networkAgents.has(id)) historyState.setAgentOrigin(id, origin)
  }
}
