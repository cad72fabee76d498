// The person's messages do not wait for automations.
import { isUnattended } from '../../approvals'
import type { SessionState } from '../state/session-state'
import { isFromPerson, type TurnRecord } from '../state/turn-record'

/** Whether the turn works for an automation. Automations run only in the assistant's conversation. */
const isAutomation = ({ kind }: SessionState, { network }: TurnRecord): boolean =>
  kind === 'zun' && isUnattended(network)

/**
 * Whether the person's message gets a turn of its own instead of becoming a part of the running one. While an automation
 * waits for consent, the person may ask for something that its turn has no right to do. Later messages then wait too, to
 * stay behind that one.
 */
export const needsOwnTurn = (session: SessionState, turn: TurnRecord): boolean =>
  isAutomation(session, turn) && (session.cards.length > 0 || session.queue.heldTexts.some(isFromPerson))

/**
 * Lets an automation go on without the consent that it waits for if the person has written something that its agent has
 * not read. The card stays open.
 */
export const continueForPerson = (session: SessionState): void => {
  const { turn, queue, check } = session
  const unread = [...queue.heldTexts, ...queue.steeredMsgs.values()]
  if (turn && isAutomation(session, turn) && unread.some(isFromPerson)) check.continueWithoutAnswers()
}
