import type { SessionState } from '../state/session-state'
import type { HeldMessage } from '../state/turn-record'

/** Marks the turn that an agent begins by itself with the note of an earlier conversation. */
export const HANDOFF_START = 'handoff-start'

/**
 * The note of the earlier conversation when this message takes it to the agent, else nothing. Messages of others do
 * not, and neither does one that only carries on what an agent has in its own record.
 */
export const seedFor = (session: SessionState, { tag, network, resume }: HeldMessage): string => {
  const ofPerson = tag === null && network === false
  const known = resume && session.providerSessionId !== null
  return (ofPerson || tag === HANDOFF_START) && !known ? (session.handoffSeed ?? '') : ''
}

/** To be called whenever the agent may have come to know the note: it does once it works and keeps a record. */
export const noteDelivered = (session: SessionState): void => {
  const { key, turn, providerSessionId, deps } = session
  if (!turn?.carriesHandoff || turn.startedBy === null || providerSessionId === null) return
  deps.tables.sessions.setHandoffNote(key, null, session.handoffStartOwed)
  session.handoffSeed = null
  turn.carriesHandoff = false
  session.log('handoff.delivered', { turnId: turn.id })
}
