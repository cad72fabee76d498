import type { EndedTurnStatus, ImageRef } from '@pelmoria/contract'
import type { LimitEvent, SwitchDecision } from '../../accounts'
import { PERSON, type TurnOrigin } from '../../approvals'
import type { Timer } from '../../core'

/** One turn of the agent: from a message to its answer, failure or stop. */
export interface TurnRecord {
  /** The id of the message that began the turn. The turn is stored under it. */
  readonly id: string
  /** The work that the turn belongs to, such as an automation's; null for the person's own messages. */
  readonly tag: string | null
  readonly at: number
  network: TurnOrigin
  /** The projects and computers that the person tagged in the turn's messages. */
  tagged: string[]
  /** The text still to be answered, with notes for the agent. It is sent again to an agent that takes over the turn. */
  userText: string
  /** The part of `userText` that the person typed. */
  typed: string | null
  /** The pictures that belong to `userText`. */
  images: readonly ImageRef[]
  /** The `gen` of the child that has certainly begun the turn. */
  startedBy: number | null
  /**
   * The `gen` of the Claude program that has reported "running". It has probably begun the turn, but may be doing other
   * work first.
   */
  presumedBy: number | null
  /** Whether "turn.started" has been emitted. */
  announced: boolean
  /**
   * How the previous turn ended, if this turn's message was added to it too late. The child has the message already.
   */
  leftOverFrom: EndedTurnStatus | null
  interrupted: boolean
  /** Whether the service refused the message, so that the agent does not know it. */
  refused: boolean
  /** Whether messages were added while the turn ran. */
  steered: boolean
  takenBack: boolean
  /** Whether the turn's text contains the handoff note. */
  carriesHandoff: boolean
  quietPosted: boolean
  /** The agent's latest text, as long as it is not posted. */
  answer: string | null
  /** The answer that was posted before the end of the turn; "" if the turn needs none. */
  posted: string | null
  /** The latest lines about the agent's activity. */
  steps: string[]
  /** The ids that the agent gave to the turn's messages. */
  readonly sent: Set<string>

  /** The number of login changes in this turn. */
  switchCount: number
  /** The login before the latest change. */
  switchedFrom: string | null
  ladder: Ladder
  /** The limit that the agent reported; explains an exit without an answer. */
  reportedLimit: LimitEvent | null
  /** Whether the turn was already restarted in a new agent session, because the record of the old one was lost. */
  recovered: boolean
}

/**
 * The latest way in which a turn was continued after a change of login: 0 none, 1 the same agent session with another
 * login, 2 a copy of that session, 3 a new session that gets the last question and answer.
 */
export type Ladder = 0 | 1 | 2 | 3

/** How long a turn has to wait for a login, and for which one. */
export type ResetWait = Extract<SwitchDecision, { action: 'wait' }>

/** Set while a turn waits until its login can be used again. */
export interface LimitWait {
  /** The awaited login; null for the person's own. */
  to: string | null
  /** Null when the login can be used again and only a free slot for the agent is missing. */
  timer: Timer | null
}

/**
 * A note for the agent, sent with the next turn. A turn whose origin is more trusted than the note's leaves it waiting.
 */
export interface PendingNote {
  text: string
  network: TurnOrigin
}

/** A message that waits for its turn. */
export interface HeldMessage {
  /** The id of the stored message. */
  readonly msgId: string
  /** The text for the agent. */
  readonly text: string
  /** The part of the text that the person typed; null for a message of another sender. */
  readonly typed: string | null
  readonly images: readonly ImageRef[]
  readonly tag: string | null
  readonly network: TurnOrigin
  /** Whether the message stays held when the person presses stop and no turn runs. */
  readonly sticky: boolean
  /** Whether the message resumes interrupted work instead of asking for new work. */
  readonly resume: boolean
}

/** Whether the person at this PC wrote the message, or it resumes their work. */
export const isFromPerson = ({ tag, network }: Pick<HeldMessage, 'tag' | 'network'>): boolean =>
  tag === null && network === PERSON

/** What listeners for the end of a turn get. */
export interface TurnEnd {
  tag: string | null
  status: EndedTurnStatus
  answer: string | null
  /** The error message that the person reads when there is no answer. */
  failure?: string
  turnId: string
  network: TurnOrigin
}
