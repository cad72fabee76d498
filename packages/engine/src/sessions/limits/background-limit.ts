import type { AgentResult } from '../../agents'
import { loginLabel } from '../child/login-label'
import { retireForReplacement } from '../child/retire'
import { guarded } from '../guarded'
import type { SessionState } from '../state/session-state'
import { RESUME_PROMPT } from '../texts'
import { ownWorkTag } from '../turns/own-work'
import { setPhase } from '../turns/phase'
import { post } from '../turns/posting'
import { send } from '../turns/send'
import { drain } from '../turns/turns'
import { resumeTag } from '../turns/work-tag'
import { backgroundLimitedText, backgroundLimitNote } from './limit-texts'
import { recordLimit } from './limits'

/**
 * Handles the limit of a login that background work has reached outside turns. A new turn asks the next agent to
 * continue that work; it starts with a usable login, or waits for one.
 */
export const onBackgroundLimit = async (session: SessionState, result: AgentResult): Promise<void> => {
  recordLimit(session, result, { background: true })
  const { origin: network, deps } = session
  const tag = ownWorkTag(session)
  const label = loginLabel(session, session.accountId)
  post(session, 'system', backgroundLimitedText(label))
  const note = { text: backgroundLimitNote(label), network }
  session.queue.setNote(note)

  await retireForReplacement(session)
  if (session.closed) return
  guarded(session, 'background-limit', () => {
    if (!session.turn) setPhase(session, 'idle')
    // Resume only if the note is still there. Otherwise a new turn has taken it, or the person has pressed stop.
    if (session.queue.pendingNote === note) {
      send(session, RESUME_PROMPT, { tag: resumeTag(session, tag), network, resume: true })
    }
    drain(session)
    if (!session.child) deps.onIdle()
  })
}
