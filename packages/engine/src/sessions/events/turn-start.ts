// Detects when an agent has begun a turn. Codex and Gemini say so with "running". Claude may first do work of its own,
// but reports each message that it picks up. Older versions of Claude do not, so for them "running" and "init" count.
import type { SessionState } from '../state/session-state'
import type { TurnRecord } from '../state/turn-record'
import { markRead } from '../turns/held-messages'
import { stopChild } from '../turns/stop-child'

/** Records that the child has begun the turn. */
export const markBegun = (session: SessionState, turn: TurnRecord): void => {
  if (turn.startedBy === session.gen) return
  turn.startedBy = session.gen
  announce(session, turn)
}

/** Handles "running": for Codex and Gemini the turn has begun, for an older Claude it probably has. */
export const handleRunning = (session: SessionState, turn: TurnRecord): void => {
  if (session.providerId !== 'claude') {
    markRead(session, turn.sent)
    markBegun(session, turn)
  } else if (!session.childState.run.reportsReads) {
    turn.presumedBy = session.gen
    announce(session, turn)
  }
}

/**
 * Handles "init" of an older Claude program, which sends it again when it goes on to messages that were added to a
 * turn. Only that repeated one counts.
 */
export const handleInit = (session: SessionState, turn: TurnRecord): void => {
  if (session.childState.run.reportsReads || (turn.startedBy !== session.gen && !turn.leftOverFrom)) return
  markRead(session, turn.sent)
  markBegun(session, turn)
}

/**
 * Whether the agent has begun the turn. An older Claude program does not report which messages it reads, so for it
 * "running" is enough.
 */
export const hasBegun = ({ gen, childState }: SessionState, turn: TurnRecord): boolean =>
  turn.startedBy === gen || (turn.presumedBy === gen && !childState.run.reportsReads)

const announce = (session: SessionState, turn: TurnRecord): void => {
  if (!turn.announced) session.deps.emit({ type: 'turn.started', sessionKey: session.key })
  turn.announced = true
  // A stop that came before the agent had begun had no effect, so stop it again.
  if (turn.interrupted) stopChild(session).catch(() => {}) // `stopChild` has logged it
}
