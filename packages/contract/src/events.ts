import type { Approval } from './approval'
import type { ChatMessage, EndedTurnStatus, Phase, SessionView, TodoItem } from './conversation'

/** Every event of the engine by type, with its fields. An area that raises a new event adds one line. */
export interface EngineEvents {
  'turn.started': { sessionKey: string }
  'turn.activity': { sessionKey: string; text: string }
  'turn.ended': { sessionKey: string; status: EndedTurnStatus }
  message: { sessionKey: string; message: ChatMessage }
  'message.removed': { sessionKey: string; id: string }
  phase: { sessionKey: string; phase: Phase; held: number; background: number }
  'session.changed': { session: SessionView }
  'session.removed': { key: string }
  'session.cleared': { sessionKey: string }
  'session.todos': { sessionKey: string; todos: TodoItem[] }
  'zun.connections': object
  'approval.requested': { approval: Approval }
  'approval.decided': { approval: Approval }
  'project.changed': object
  'glass.changed': object
}

export type EngineEventType = keyof EngineEvents
export type EngineEvent = { [T in EngineEventType]: { type: T } & EngineEvents[T] }[EngineEventType]
