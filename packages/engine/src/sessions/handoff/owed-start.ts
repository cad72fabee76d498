import { PERSON } from '../../approvals'
import type { SessionState } from '../state/session-state'
import type { HeldMessage } from '../state/turn-record'
import { HANDOFF_START } from './seed'

/** Records that the agent no longer has to start the first turn by itself. */
export const handoffStartDone = (session: SessionState): void => {
  if (!session.handoffStartOwed) return
  session.deps.tables.sessions.update(session.key, { handoff_autostart: null })
  session.handoffStartOwed = false
}

/**
 * While the agent of the old conversation writes its handoff note, counts messages for the log. In the new one, a
 * message of the person replaces the automatic first turn, if that still waits.
 */
export const handleMessageDuringHandoff = (
  session: SessionState,
  { tag, network, resume }: Pick<HeldMessage, 'tag' | 'network' | 'resume'>,
): void => {
  if (session.noteTurn && tag !== 'handoff') session.noteTurn.userMsgs++
  if (tag === null && network === PERSON && !resume) dropHeldHandoffStart(session)
}

/** Drops the held first turn after a handoff: the person's own message already brings the handoff note to the agent. */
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
