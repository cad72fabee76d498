import type { CheckedConversation } from './check/checked-conversation'
import { NETWORK, PERSON, stricter, type TurnOrigin } from './turn-origin'

type Origins = Pick<
  CheckedConversation,
  'turn' | 'lastNetwork' | 'wokenFor' | 'networkAgents' | 'liveNetworkAgents' | 'knownAgents'
>

/** The strictest origin of the running sub-agents and workflows. One without a recorded origin counts as network. */
const liveBackgroundOrigin = (conversation: Origins): TurnOrigin =>
  [...conversation.liveNetworkAgents]
    .map((id) => conversation.networkAgents.get(id) ?? NETWORK)
    .reduce<TurnOrigin>(stricter, false)

/** Whom a tool call acts for. An unknown sub-agent gets the strictest origin of the background work. */
export const callOrigin = (
  conversation: Origins,
  agentId?: string,
): { from: TurnOrigin; network: boolean } => {
  const { turn, lastNetwork, wokenFor, networkAgents, knownAgents } = conversation
  const recorded = (agentId !== undefined && networkAgents.get(agentId)) || false
  const unknown = agentId !== undefined && !knownAgents.has(agentId)
  const agent = stricter(recorded, unknown ? liveBackgroundOrigin(conversation) : false)
  // Work for an earlier event, such as a scheduled job, keeps the origin of that event until it is done, even while a
  // turn is open.
  const own = wokenFor ?? (turn ? PERSON : lastNetwork)
  const from = stricter(agent, stricter(own, turn ? turn.network : false))
  return { from, network: from === NETWORK }
}

/** The strictest origin of the call itself and of all running sub-agents and workflows. */
export const callerOrigin = (conversation: Origins, agentId?: string): TurnOrigin =>
  stricter(callOrigin(conversation, agentId).from, liveBackgroundOrigin(conversation))

/** Whether the agent works on the person's own message and on nothing else. */
export const personTurnNow = (conversation: Origins, agentId?: string): boolean =>
  conversation.turn?.network === PERSON && callerOrigin(conversation, agentId) === PERSON

/**
 * The origin of a call that changes the conversation's modes or automations, which only the person may do; null outside
 * turns.
 */
export const modesOrigin = (conversation: Origins, agentId?: string): TurnOrigin | null =>
  conversation.turn ? callOrigin(conversation, agentId).from : null
