/*
 * Maps each engine event's name to its fields and derives from that map the union that listeners
 * handle. Events declared as plain `object` promise no fields beyond their `type`, so they only
 * signal that something has changed.
 */
import type { Approval } from './approvals/approval'
import type { AppEntry } from './apps/built-in-app'
import type {
  ChatMessage,
  EndedTurnStatus,
  Phase,
  SessionView,
  SideItem,
  TodoItem,
} from './sessions/conversation'
import type { FilledFields } from './vault/secret-request'

/** Every event of the engine by type, with its fields. An area that raises a new event adds one line. */
export interface EngineEvents {
  'turn.started': { sessionKey: string }
  'turn.activity': { sessionKey: string; text: string }
  'turn.ended': { sessionKey: string; status: EndedTurnStatus }
  /**
   * The event's name is also the name of one of its fields: { type: 'message', sessionKey, message
   * }, where `message` is the chat message itself.
   */
  message: { sessionKey: string; message: ChatMessage }
  'message.removed': { sessionKey: string; id: string }
  phase: { sessionKey: string; phase: Phase; held: number; background: number }
  'session.changed': { session: SessionView }
  'session.removed': { key: string }
  'session.cleared': { sessionKey: string }
  'session.todos': { sessionKey: string; todos: TodoItem[] }
  'side.changed': { sessionKey: string; item: SideItem }
  'zun.connections': object
  'account.limited': { accountId: string; until: number }
  /** A conversation goes on with another login; "" is the person's own. */
  'account.switched': { sessionKey: string; from: string; to: string; ladder: number }
  'approval.requested': { approval: Approval }
  'approval.decided': { approval: Approval }
  'project.changed': object
  'github.changed': object
  'harness.changed': object
  'vault.changed': object
  'vault.requestFilled': { id: string } & FilledFields
  'glass.changed': object
  'apps.changed': { apps: AppEntry[] }
  'checks.changed': object
}

export type EngineEventType = keyof EngineEvents
/**
 * A distinct object type for each key, joined to a union, so that testing `type` for 'turn.ended'
 * makes `status` accessible.
 */
export type EngineEvent = { [T in EngineEventType]: { type: T } & EngineEvents[T] }[EngineEventType]
