import type { CheckedConversation } from './check/checked-conversation'
import { stricter, type TurnOrigin } from './turn-origin'

type Origins = Pick<
  CheckedConversation,
  'turn' | 'lastNetwork' | 'wokenFor' | 'networkAgents' | 'liveNetworkAgents' | 'knownAgents'
>

/** The strictest origin of the sub-agents and workflows at work; one without a record counts as network. */
const liveBackgroundOrigin = (conversation: Origins): TurnOrigin =>
  [...conversation.liveNetworkAgents]
    .map((id) => conversation.networkAgents.get(id) ?? true)
    .reduce<TurnOrigin>(stricter, false)

/** Whom a tool call acts for. An agent that is not known yet may belong to any of the work under way. */
export const callOrigin = (
  conversation: Origins,
  agentId?: string,
): { from: TurnOrigin; network: boolean } => {
  const { turn, lastNetwork, wokenFor, networkAgents, knownAgents } = conversation
  const recorded = (agentId !== undefined && networkAgents.get(agentId)) || false
  const unknown = agentId !== undefined && !knownAgents.has(agentId)
  const agent = stricter(recorded, unknown ? liveBackgroundOrigin(conversation) : false)
  // The message of a turn may still wait for what the agent has begun by itself.
  const own = wokenFor ?? (turn ? false : lastNetwork)
  const from = stricter(agent, stricter(own, turn ? turn.network : false))
  return { from, network: from === true }
}

/** As `callOrigin`, with all background work counted in. */
export const callerOrigin = (conversation: Origins, agentId?: string): TurnOrigin =>
  stricter(callOrigin(conversation, agentId).from, liveBackgroundOrigin(conversation))

/** The person's own message is being worked on, and nothing else is. */
export const personTurnNow = (conversation: Origins, agentId?: string): boolean =>
  conversation.turn?.network === false && callerOrigin(conversation, agentId) === false

/** Who a change of the conversation's modes or automations would come from; null outside turns. */
export const modesOrigin = (conversation: Origins, agentId?: string): TurnOrigin | null =>
  conversation.turn ? callOrigin(conversation, agentId).from : null
