import type { ProviderId } from '@pelmoria/contract'
import { PROVIDER_COPY } from '../../agents'
import { setProviderSession } from '../child/provider-session'
import type { SessionState } from '../state/session-state'
import { latestQuestion } from '../turns/attached'

/** An agent has begun to work here, or is about to, and what it begins with cannot be changed under it. */
export const hasBegun = ({ hasChild, providerSessionId, judging }: SessionState): boolean =>
  hasChild || providerSessionId !== null || judging !== null

/** An AI that had no login for its first answer leaves the conversation to another one. */
export const isProviderLocked = (session: SessionState): boolean => {
  if (!hasBegun(session)) return false
  const { key, hasChild, judging, busy, deps } = session
  if (hasChild || judging !== null || busy || !session.lastTurnFailed()) return true
  const { messages } = deps.tables
  return messages.latestAnswer(key) !== null || messages.latest(key, 1)[0]?.meta?.kind !== 'needs-check'
}

/** Chooses the AI that will run the conversation. Its modes begin as they would in a new one. */
export const setProvider = (session: SessionState, id: ProviderId): void => {
  const { kind, providerId: from, deps } = session
  if (kind !== 'project' || session.isLiveThread) throw new Error(PROVIDER_COPY.notHere)
  if (id === from) return
  if (isProviderLocked(session)) throw new Error(PROVIDER_COPY.locked)

  if (session.providerSessionId !== null) {
    // What others have asked for must not reach the new one as the person's own words.
    const origins = deps.tables.turns.originsSince(session.key, deps.clock.now())
    const question = origins.every((origin) => origin === false) ? latestQuestion(session) : null
    if (question) session.queue.unheard = question
    setProviderSession(session, null)
  }
  session.record.setProvider(id)
  session.log('session.provider', { from, to: id })
  session.refreshView()
}

/** Chooses the model for every message from now on; null leaves it to the agent. Only Gemini offers a choice. */
export const setModel = (session: SessionState, model: string | null): void => {
  if (session.providerId !== 'gemini') throw new Error(PROVIDER_COPY.notHere)
  if (model === session.record.providerModel) return
  session.record.setModel(model)
  session.child?.setModel?.(model)
  session.log('session.model', { model })
  session.refreshView()
}
