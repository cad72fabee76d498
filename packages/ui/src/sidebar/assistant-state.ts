import { type ConversationHistory, type EngineEvent, isKeyOf, type Phase } from '@pelmoria/contract'

interface AssistantState {
  phase: Phase
  /** How much the assistant does on its own, outside turns. */
  background: number
  /** The ids of the approvals that wait. */
  asking: readonly string[]
}

export const RESTING: AssistantState = { phase: 'idle', background: 0, asking: [] }

/** Histories that were started over have other keys. */
const isAssistant = (sessionKey: string) => isKeyOf('zun', sessionKey)

/** The state after an event; the same record when the event tells nothing of the assistant. */
export const hearOfAssistant = (state: AssistantState, event: EngineEvent): AssistantState => {
  if (event.type === 'phase' && isAssistant(event.sessionKey)) {
    return { ...state, phase: event.phase, background: event.background ?? 0 }
  }
  if (event.type !== 'approval.requested' && event.type !== 'approval.decided') return state
  const { id, sessionKey } = event.approval
  if (!isAssistant(sessionKey)) return state
  const others = state.asking.filter((known) => known !== id)
  return { ...state, asking: event.type === 'approval.requested' ? [...others, id] : others }
}

export const readAssistant = ({ phase, background, approvals }: ConversationHistory): AssistantState => ({
  phase,
  background: background ?? 0,
  asking: approvals.map(({ id }) => id),
})
