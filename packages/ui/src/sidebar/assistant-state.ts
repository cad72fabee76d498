import { type ConversationHistory, type EngineEvent, isKeyOf, type Phase } from '@pelmoria/contract'

interface AssistantState {
  phase: Phase
  /** The number of tasks that the assistant runs in the background, outside turns. */
  background: number
  /** The ids of the approvals that wait for the person. */
  asking: readonly string[]
}

export const RESTING: AssistantState = { phase: 'idle', background: 0, asking: [] }

/** The assistant's key changes each time its chat is started over. */
const isAssistant = (sessionKey: string) => isKeyOf('zun', sessionKey)

/** Returns the state after an event; the same object when the event is not about the assistant. */
export const applyAssistantEvent = (state: AssistantState, event: EngineEvent): AssistantState => {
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
