export type { Session } from './session'
export type { SessionDeps, ToolCheck } from './session-deps'
export { SessionManager, type SessionManagerDeps } from './session-manager'
export type { TurnEnd } from './turn-record'
