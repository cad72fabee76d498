import { PERSON } from '../../approvals'
import type { SessionState } from '../state/session-state'
import type { HeldMessage } from '../state/turn-record'

/** Tag of the first turn that an agent starts by itself with the note of an earlier conversation. */
export const HANDOFF_START = 'handoff-start'

/**
 * The handoff note to put before this message; empty when it should not carry the note. Only messages of the person and
 * the automatic first turn carry it, unless they resume an agent session that has the note already.
 */
export const seedFor = (session: SessionState, { tag, network, resume }: HeldMessage): string => {
  const isFromPerson = tag === null && network === PERSON
  const agentHasNote = resume && session.providerSessionId !== null
  return (isFromPerson || tag === HANDOFF_START) && !agentHasNote ? (session.handoffSeed ?? '') : ''
}

/** Deletes the stored note once the agent has it: when it has begun the turn and its session id is known. */
export const noteDelivered = (session: SessionState): void => {
  const { key, turn, providerSessionId, deps } = session
  if (!turn?.carriesHandoff || turn.startedBy === null || providerSessionId === null) return
  deps.tables.sessions.update(key, { handoff_note: null })
  session.handoffSeed = null
  turn.carriesHandoff = false
  session.log('handoff.delivered', { turnId: turn.id })
}
