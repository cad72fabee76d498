/*
 * Makes a held message the session's running turn: it builds a fresh record, sets it as
 * `session.turn`, then enters it in the history state and the turns table. Nothing is sent to the
 * agent here, so a caller can also open a turn for text that the agent already has.
 */
import type { SessionState } from '../state/session-state'
import type { HeldMessage, TurnRecord } from '../state/turn-record'
import { clearQuiet } from './quiet-note'

export const openTurn = (
  session: SessionState,
  { msgId, text, typed, images, tag, network }: HeldMessage,
): TurnRecord => {
  const { key, deps, queue } = session
  const at = deps.clock.now()
  // The turn takes over the message's id, by which `endTurn` later removes the held message.
  const turn: TurnRecord = {
    id: msgId,
    tag,
    at,
    network,
    tagged: queue.takeTags(msgId),
    userText: text,
    typed,
    images,
    startedBy: null,
    presumedBy: null,
    announced: false,
    leftOverFrom: null,
    interrupted: false,
    refused: false,
    steered: false,
    takenBack: false,
    carriesHandoff: false,
    quietPosted: false,
    answer: null,
    posted: null,
    steps: [],
    sent: new Set(),
    switchCount: 0,
    switchedFrom: null,
    ladder: 0,
    reportedLimit: null,
    recovered: false,
  }
  clearQuiet(session) // The timer may have run for background work.
  session.turn = turn
  session.runsTools = false
  session.historyState.turnBegan(turn)
  deps.tables.turns.begin(key, turn, at)
  session.log('turn.begin', { turnId: turn.id })
  return turn
}
