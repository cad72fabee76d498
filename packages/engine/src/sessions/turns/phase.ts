/*
 * Changes the session's phase or its background work and tells the pages only about a real change.
 * Both paths call `armIdle` when the session comes to rest; after background work, that also needs
 * no task and no turn to be left.
 */
import type { Phase } from '@pelmoria/contract'
import { armIdle } from '../child/idle-close'
import type { SessionState } from '../state/session-state'

export const setPhase = (session: SessionState, phase: Phase): void => {
  if (session.phase === phase) return
  session.phase = phase
  session.log('phase', { phase, held: session.held })
  session.emitPhase()
  session.refreshView()
  if (phase === 'idle') armIdle(session)
}

/**
 * Stores the ids of the agent's background tasks, whether its program is working, and whether it has yet to report on
 * ended tasks.
 */
export const setOwnWork = (
  session: SessionState,
  ids: readonly string[],
  running: boolean,
  reportDue: boolean,
): void => {
  const before = session.backgroundTasks
  const { background } = session.childState.run
  const sameTasks = ids.length === background.length && ids.every((id, place) => id === background[place])
  session.childState.setOwnWork(ids, running, reportDue)
  const now = session.backgroundTasks
  if (!sameTasks || now !== before) session.ownWorkAt = session.deps.clock.now()
  // If one task replaces another, `ownWorkAt` moves, but the pages hear nothing while
  // `backgroundTasks` keeps its value.
  if (now === before) return
  session.log('own-work', { tasks: ids.length, running })
  session.emitPhase()
  session.refreshView()
  if (now === 0 && !session.turn && session.phase === 'idle') armIdle(session)
}
