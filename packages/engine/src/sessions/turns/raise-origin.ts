import { callOrigin, isWatched, lateCallOf, stricter, type TurnOrigin } from '../../approvals'
import type { SessionState } from '../state/session-state'

/** What unattended work has read makes it act for someone less trusted, and so all that it leaves behind. */
export const raiseOrigin = (session: SessionState, origin: TurnOrigin, agentId?: string): void => {
  if (isWatched(callOrigin(session, agentId).from)) return
  const { turn, historyState, childState, wokenFor, deps } = session
  const raiseAgent = (id: string) =>
    historyState.setAgentOrigin(id, stricter(session.networkAgents.get(id) ?? false, origin))
  if (agentId !== undefined) raiseAgent(agentId)
  // The person's own turn may run beside a sub-agent that an earlier one has left.
  if (turn && isWatched(turn.network)) return
  const before = turn?.network
  for (const id of session.liveNetworkAgents) raiseAgent(id)
  deps.approvals.raiseLate(session.key, origin)
  for (const { tag, msgId, network } of session.heldTexts) {
    if (lateCallOf(tag) !== null && !isWatched(network)) session.queue.raise(msgId, origin)
  }
  if (wokenFor !== null) childState.setWokenFor(stricter(wokenFor, origin))
  else historyState.raiseLatestTurn(origin)
  if (turn && turn.network !== before) deps.tables.turns.setOrigin(turn.id, turn.network)
}
