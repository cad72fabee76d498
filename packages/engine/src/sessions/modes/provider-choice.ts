import type { ProviderId } from '@pelmoria/contract'
import { PROVIDER_COPY } from '../../agents'
import { PERSON } from '../../approvals'
import { setProviderSession } from '../child/provider-session'
import type { SessionState } from '../state/session-state'
import { latestQuestion } from '../turns/attached'

/** Whether an agent has started here or is about to. Its start settings can no longer change. */
export const hasBegun = ({ hasChild, providerSessionId, judging }: SessionState): boolean =>
  hasChild || providerSessionId !== null || judging !== null

/**
 * Whether the AI can no longer change. If the first answer failed because of the login, the person may choose another
 * AI.
 */
export const isProviderLocked = (session: SessionState): boolean => {
  if (!hasBegun(session)) return false
  const { key, hasChild, judging, busy, deps } = session
  if (hasChild || judging !== null || busy || !session.lastTurnFailed()) return true
  const { messages } = deps.tables
  return messages.latestAnswer(key) !== null || messages.latest(key, 1)[0]?.meta?.kind !== 'needs-check'
}

/** Sets the AI that runs the conversation. The modes are reset as in a new conversation. */
export const setProvider = (session: SessionState, id: ProviderId): void => {
  const { kind, providerId: from, deps } = session
  if (kind !== 'project' || session.isLiveThread) throw new Error(PROVIDER_COPY.notHere)
  if (id === from) return
  if (isProviderLocked(session)) throw new Error(PROVIDER_COPY.locked)

  if (session.providerSessionId !== null) {
    // Messages of other senders must not reach the new AI as the person's own words.
    const origins = deps.tables.turns.originsFromTurnAt(session.key, deps.clock.now())
    const question = origins.every((origin) => origin === PERSON) ? latestQuestion(session) : null
    if (question) session.queue.missed = question
    setProviderSession(session, null)
  }
  session.record.setProvider(id)
  session.log('session.provider', { from, to: id })
  session.refreshView()
}

/** Sets the model for all later messages; null for the agent's default. Only Gemini offers a choice. */
export const setModel = (session: SessionState, model: string | null): void => {
  if (session.providerId !== 'gemini') throw new Error(PROVIDER_COPY.notHere)
  if (model === session.record.providerModel) return
  session.record.setModel(model)
  session.child?.setModel?.(model)
  session.log('session.model', { model })
  session.refreshView()
}
