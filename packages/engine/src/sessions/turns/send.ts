import { PERSON, stricter, type TurnOrigin } from '../../approvals'
import { filesNote } from '../../attachments'
import { handleMessageDuringHandoff } from '../handoff/owed-start'
import type { SessionState } from '../state/session-state'
import type { HeldMessage, TurnRecord } from '../state/turn-record'
import { SESSION_TEXTS } from '../texts'
import { storeAttached, withAttached } from './attached'
import { storeHeld } from './held-messages'
import { continueForPerson, needsOwnTurn } from './person-first'
import { newMessage, showMessage, storeMessage } from './posting'
import { armQuiet } from './quiet-note'
import type { SendOptions } from './send-options'
import { steerInto } from './to-child'
import { begin } from './turns'

/**
 * Stores a message and returns its id. The agent gets the message in a new turn, in the running turn, or later from the
 * queue.
 */
export const send = (session: SessionState, text: string, options: SendOptions = {}): string => {
  const { meta, tag = null, projects = [], aiNote = '', earlierImages = [] } = options
  if (session.closed) throw new Error(SESSION_TEXTS.notFound)
  const about = { tag, network: originOf(options), resume: options.resume === true }
  handleMessageDuringHandoff(session, about)

  const steered = options.now ? steerableTurn(session) : null
  const waits = !session.canBeginTurn || session.queue.waitingSlot
  const attached = storeAttached(session, options)
  const message = newMessage(session, 'user', text, withAttached(meta, attached))
  const held: HeldMessage = {
    msgId: message.id,
    text: aiNote + (session.deps.forAi?.(text, session.conversation) ?? text) + filesNote(attached.files),
    typed: options.typed ? text : null,
    images: [...earlierImages, ...attached.images],
    sticky: options.sticky === true,
    ...about,
  }
  if (tag === null) session.queue.setTags(message.id, projects)
  // On a full disk the person gets an error. The engine's own messages are deferred instead, since nobody could handle
  // the error.
  const { atomically, atomicallyNow } = session.deps.tables
  const store = tag === null && !about.resume ? atomicallyNow : atomically
  store(() => {
    storeMessage(session, message)
    storeHeld(session, held, options.keepUntil)
  })
  showMessage(session, message, waits)

  if (steered) steer(session, steered, held)
  else if (waits) {
    session.queue.hold(held)
    session.emitPhase()
    session.endStall()
  } else begin(session, held)
  // Decline open questions: the agent reads this message only when it no longer waits for an answer.
  if (options.typed && !session.lacks('steer')) session.check.declineQuestions()
  continueForPerson(session)
  return message.id
}

/**
 * A message from the team network never gets the origin of the person at this PC, whatever its sender claims. `true` is
 * the origin of the network.
 */
const originOf = ({ meta, network = PERSON, ownNetwork }: SendOptions): TurnOrigin =>
  meta?.kind === 'network' ? stricter(ownNetwork ? 'own' : true, network) : network

/** The running turn, if its agent can read another message now. */
const steerableTurn = (session: SessionState): TurnRecord | null => {
  const { turn, child } = session
  const canSteer = turn && child && !turn.interrupted && turn.tag !== 'handoff' && !session.lacks('steer')
  return canSteer && !needsOwnTurn(session, turn) ? turn : null
}

const steer = (session: SessionState, turn: TurnRecord, held: HeldMessage): void => {
  turn.steered = true
  turn.tagged.push(...session.queue.tagsOf(held.msgId))
  turn.network = stricter(turn.network, held.network)
  session.log('turn.steer', { turnId: turn.id })
  steerInto(session, held)
  armQuiet(session)
}

/** Handles a message from the team network. `own`: it comes from one of the person's own computers. */
export const receive = (session: SessionState, text: string, from: string, own = false): string => {
  if (session.lacks('teamMessages')) throw new Error(SESSION_TEXTS.noTeamMessages)
  session.log('network.received', { from, own })
  return send(session, text, { meta: { kind: 'network', from }, ownNetwork: own })
}
