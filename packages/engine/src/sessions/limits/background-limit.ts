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
import { noteLimit } from './limits'

/**
 * What the agent did by itself, outside turns, has met the limit of its login. A new turn tells the next agent to
 * begin that work again; it picks a login that can be used, or waits for one.
 */
export const onBackgroundLimit = async (session: SessionState, result: AgentResult): Promise<void> => {
  noteLimit(session, result, { background: true })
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
    // A turn that began meanwhile has the note already, and a stop took it away.
    if (session.queue.pendingNote === note) {
      send(session, RESUME_PROMPT, { tag: resumeTag(session, tag), network, resume: true })
    }
    drain(session)
    if (!session.child) deps.onIdle()
  })
}
