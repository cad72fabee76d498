import type { EndedTurnStatus, ImageRef } from '@pelmoria/contract'
import type { LimitEvent, SwitchDecision } from '../../accounts'
import type { TurnOrigin } from '../../approvals'
import type { Timer } from '../../core'

/** One piece of work of the agent, from the message that begins it to its answer, failure or stop. */
export interface TurnRecord {
  /** The id of the message that began it, which tells after a restart what a cut turn was about. */
  readonly id: string
  readonly tag: string | null
  readonly at: number
  network: TurnOrigin
  /** Tags that the person put on its messages. */
  tagged: string[]
  /** What is not answered yet, as the agent gets it. Another agent that takes over is told it again. */
  userText: string
  /** The part of it that the person typed. */
  typed: string | null
  /** The pictures that belong to it. */
  images: readonly ImageRef[]
  /** The child that has shown that it works on it, by its `gen`. */
  startedBy: number | null
  /** The child that began to run meanwhile, by its `gen`; it may turn out to do something else first. */
  presumedBy: number | null
  /** "turn.started" has been emitted. */
  announced: boolean
  /** How the turn ended into which its message was steered too late; the child has that message already. */
  leftOverFrom: EndedTurnStatus | null
  interrupted: boolean
  /** The service did not take its message, and the agent knows nothing of it. */
  refused: boolean
  /** A further message was put into it while it ran. */
  steered: boolean
  takenBack: boolean
  /** It takes the note of an earlier conversation to the agent. */
  carriesHandoff: boolean
  quietPosted: boolean
  /** The agent's latest words, posted when the turn ends. */
  answer: string | null
  /** An answer that was posted before the end. */
  posted: string | null
  /** The latest lines of what the agent did. */
  steps: string[]
  /** Ids that the agent gave to the messages of this turn. */
  readonly sent: Set<string>

  /** How often the turn has changed its login. */
  switchCount: number
  /** The login that it had before. */
  switchedFrom: string | null
  ladder: Ladder
  /** The agent's login was refused; tells why a child ends that does so without a word. */
  rejected: LimitEvent | null
  /** Begun afresh once already, since the agent program had lost its record. */
  recovered: boolean
}

/**
 * How far a turn had to go to be carried on after a change of login: not at all, the same agent session on another
 * login, a copy of that session, or a new one that is told the last question and answer.
 */
export type Ladder = 0 | 1 | 2 | 3

/** Until when a turn has to wait, and for which account. */
export type ResetWait = Extract<SwitchDecision, { action: 'wait' }>

/** A turn waits until its login can be used again. */
export interface LimitWait {
  to: string | null
  /** Null when the time has come and only a free slot is missing. */
  timer: Timer | null
}

/** Told to the agent with the next turn that acts for nobody more trusted. */
export interface PendingNote {
  text: string
  network: TurnOrigin
}

/** A message that waits for its turn. */
export interface HeldMessage {
  /** The stored message that it belongs to. */
  readonly msgId: string
  /** As the agent gets it. */
  readonly text: string
  /** The part of it that the person typed; null for a message of anyone else. */
  readonly typed: string | null
  readonly images: readonly ImageRef[]
  readonly tag: string | null
  readonly network: TurnOrigin
  /** Stays held when the person stops a conversation in which no turn runs. */
  readonly sticky: boolean
  /** Carries on work that was cut, rather than asking for new work. */
  readonly resume: boolean
}

/** Given to everyone who waits for the end of a turn. */
export interface TurnEnd {
  tag: string | null
  status: EndedTurnStatus
  answer: string | null
  /** What the person reads in place of an answer. */
  failure?: string
  turnId: string
  network: TurnOrigin
}
