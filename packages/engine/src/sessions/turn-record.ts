import type { EndedTurnStatus } from '@pelmoria/contract'
import type { TurnOrigin } from '../approvals'

/** One piece of work of the agent, from the message that begins it to its answer, failure or stop. */
export interface TurnRecord {
  /** The id of the message that began it, which tells after a restart what a cut turn was about. */
  readonly id: string
  readonly tag: string | null
  readonly at: number
  network: TurnOrigin
  /** Tags that the person put on its messages. */
  tagged: string[]
  /** The agent has shown that it works on it. */
  started: boolean
  interrupted: boolean
  /** A further message was put into it while it ran. */
  steered: boolean
  takenBack: boolean
  quietPosted: boolean
  /** The agent's latest words, posted when the turn ends. */
  answer: string | null
  /** An answer that was posted before the end. */
  posted: string | null
  /** The latest lines of what the agent did. */
  steps: string[]
  /** Ids that the agent gave to the messages of this turn. */
  readonly sent: Set<string>
}

/** A message that waits for its turn. */
export interface HeldMessage {
  /** The stored message that it belongs to. */
  msgId: string
  /** As the agent gets it. */
  text: string
  tag: string | null
  network: TurnOrigin
  /** Stays held when the person stops a conversation in which no turn runs. */
  sticky: boolean
  /** Carries on work that was cut, rather than asking for new work. */
  resume: boolean
}

/** Given to everyone who waits for the end of a turn. */
export interface TurnEnd {
  tag: string | null
  status: EndedTurnStatus
  answer: string | null
  turnId: string
  network: TurnOrigin
}
