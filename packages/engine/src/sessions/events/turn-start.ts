// When an agent has begun a turn. Codex and Gemini begin with "running". Claude may do work of its own first, and
// names the messages that it picks up; its older versions do not, and there "running" and "init" have to tell.
import type { SessionState } from '../state/session-state'
import type { TurnRecord } from '../state/turn-record'
import { markRead } from '../turns/held-messages'
import { stopChild } from '../turns/stop-child'

/** The child certainly works on the turn. */
export const begun = (session: SessionState, turn: TurnRecord): void => {
  if (turn.startedBy === session.gen) return
  turn.startedBy = session.gen
  announce(session, turn)
}

/** The child reports that it runs. */
export const noteRunning = (session: SessionState, turn: TurnRecord): void => {
  if (session.providerId !== 'claude') {
    markRead(session, turn.sent)
    begun(session, turn)
  } else if (!session.childState.namesPickUps) {
    turn.presumedBy = session.gen
    announce(session, turn)
  }
}

/** An older program that has ended one message says "init" when it goes on to those that were steered. */
export const noteInit = (session: SessionState, turn: TurnRecord): void => {
  if (session.childState.namesPickUps || (turn.startedBy !== session.gen && !turn.leftOverFrom)) return
  markRead(session, turn.sent)
  begun(session, turn)
}

export const hasBegun = ({ gen, childState }: SessionState, turn: TurnRecord): boolean =>
  turn.startedBy === gen || (turn.presumedBy === gen && !childState.namesPickUps)

const announce = (session: SessionState, turn: TurnRecord): void => {
  if (!turn.announced) session.deps.emit({ type: 'turn.started', sessionKey: session.key })
  turn.announced = true
  // A stop from before the agent had begun has found nothing to stop.
  if (turn.interrupted) stopChild(session).catch(() => {}) // logged there
}
