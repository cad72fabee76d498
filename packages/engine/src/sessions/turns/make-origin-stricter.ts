import { callOrigin, isWatched, lateCallApprovalId, PERSON, stricter, type TurnOrigin } from '../../approvals'
import type { SessionState } from '../state/session-state'

/**
 * Gives work that the person does not watch the less trusted origin of something that it has read. Its running
 * sub-agents, its late calls and the held messages about those calls get that origin too.
 */
export const makeOriginStricter = (session: SessionState, origin: TurnOrigin, agentId?: string): void => {
  if (isWatched(callOrigin(session, agentId).from)) return
  const { turn, historyState, childState, wokenFor, deps } = session
  const makeAgentStricter = (id: string) =>
    historyState.setAgentOrigin(id, stricter(session.networkAgents.get(id) ?? PERSON, origin))
  if (agentId !== undefined) makeAgentStricter(agentId)
  // The person's own turn keeps its origin: only a sub-agent from an earlier turn has read the less trusted text.
  if (turn && isWatched(turn.network)) return
  const before = turn?.network
  for (const id of session.liveNetworkAgents) makeAgentStricter(id)
  deps.approvals.raiseLate(session.key, origin)
  for (const { tag, msgId, network } of session.queue.heldTexts) {
    if (lateCallApprovalId(tag) !== null && !isWatched(network))
      session.queue.makeOriginStricter(msgId, origin)
  }
  if (wokenFor !== null) childState.setWokenFor(stricter(wokenFor, origin))
  else historyState.makeLatestTurnStricter(origin)
  if (turn && turn.network !== before) deps.tables.turns.setOrigin(turn.id, turn.network)
}
