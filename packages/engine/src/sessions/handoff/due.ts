import { PM_ASK_TOOL } from '@pelmoria/contract'
import { PROVIDER_COPY } from '../../agents'
import { idleChild } from '../child/idle-close'
import type { SessionState } from '../state/session-state'
import { setHandoff } from './handoff-state'
import { startHandoff } from './note-turn'
import { HANDOFF_COPY } from './texts'

/** Whether the conversation is long enough to continue in a new one, and nothing speaks against doing so now. */
const isEligible = (session: SessionState): boolean => {
  const { key, kind, deps } = session
  const { contextTokens } = session.historyState
  const { handoff, approvals } = deps
  return (
    handoff !== undefined &&
    kind === 'project' &&
    session.handoff === null &&
    !session.lacks('handoff') &&
    contextTokens !== null &&
    contextTokens >= handoff.tuning.thresholdTokens &&
    idleChild(session) &&
    // Otherwise both conversations would do the work: the new one at once, and this one at its scheduled wake-up.
    !session.plansToWake &&
    // A project manager's questions may stay open for days and do not block a handoff.
    approvals.pending(key).every(({ tool }) => tool === PM_ASK_TOOL) &&
    handoff.auto() &&
    !session.isThread &&
    !handoff.threadsBusy(key)
  )
}

/**
 * Announces the handoff of a long conversation that is idle, and starts it after a delay in which the person can skip
 * it.
 */
export const armHandoff = (session: SessionState): void => {
  const { historyState, deps } = session
  const { clock, handoff } = deps
  clearHandoffWait(session)
  if (!handoff || !isEligible(session)) return
  const { quietMs } = handoff.tuning
  const timer = clock.setTimeout(() => startIfEligible(session), quietMs)
  session.handoffDue = { at: clock.now() + quietMs, timer }
  session.log('handoff.due', { tokens: historyState.contextTokens })
  session.refreshView()
}

export const clearHandoffWait = (session: SessionState): void => {
  const { handoffDue, deps } = session
  if (!handoffDue) return
  deps.clock.clearTimeout(handoffDue.timer)
  session.handoffDue = null
  session.refreshView()
}

/** Hands over without the delay, when the person asks for that. False when no handoff is due. */
export const handoffNow = (session: SessionState): boolean => {
  checkProvider(session)
  return session.handoffDue !== null && startIfEligible(session)
}

/** Cancels the handoff for good, when the person asks for that. False when no handoff is due. */
export const handoffSkip = (session: SessionState): boolean => {
  checkProvider(session)
  if (!session.handoffDue) return false
  setHandoff(session, { status: 'skipped', toKey: null })
  clearHandoffWait(session)
  session.log('handoff.skipped', {})
  return true
}

const startIfEligible = (session: SessionState): boolean => {
  clearHandoffWait(session)
  const eligible = isEligible(session)
  if (eligible) startHandoff(session)
  return eligible
}

const checkProvider = (session: SessionState): void => {
  if (session.lacks('handoff')) throw new Error(PROVIDER_COPY.claudeOnly(HANDOFF_COPY.feature))
}
