import { PERSON } from '../../approvals'
import type { SessionState } from '../state/session-state'
import type { HeldMessage } from '../state/turn-record'
import { HANDOFF_START } from './seed'

/** Records that the agent no longer has to start the first turn by itself. */
export const handoffStartDone = (session: SessionState): void => {
  if (!session.handoffStartOwed) return
  session.deps.tables.sessions.setHandoffNote(session.key, session.handoffSeed, false)
  session.handoffStartOwed = false
}

/**
 * Counts the message if the agent is writing its handoff note. A message of the person also replaces the automatic
 * first turn, if that still waits.
 */
export const handleMessageDuringHandoff = (
  session: SessionState,
  { tag, network, resume }: Pick<HeldMessage, 'tag' | 'network' | 'resume'>,
): void => {
  if (session.noteTurn && tag !== 'handoff') session.noteTurn.userMsgs++
  if (tag === null && network === PERSON && !resume) dropHeldHandoffStart(session)
}

/** The person's own message brings the note to the agent, so the waiting first turn is removed. */
const dropHeldHandoffStart = (session: SessionState): void => {
  const { key, deps, queue } = session
  const start = queue.heldTexts.find(({ tag, resume }) => tag === HANDOFF_START && !resume)
  if (!start) return
  queue.remove((held) => held === start)
  queue.unmarkQueued(start.msgId)
  deps.tables.messages.remove(start.msgId)
  handoffStartDone(session)
  deps.emit({ type: 'message.removed', sessionKey: key, id: start.msgId })
  session.log('handoff.start-dropped', {})
}
