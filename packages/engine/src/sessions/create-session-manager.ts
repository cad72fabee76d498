import type { CheckConversation, Conversation } from './conversation'
import { SessionManager as Manager } from './manager/session-manager'
import type { SessionManagerDeps } from './manager/session-manager-deps'
import { conversationMethods } from './methods'
import type { SessionMethodDeps } from './methods/session-methods'
import type { Session } from './session'

type Narrowed<Value> = Value extends Session
  ? Conversation
  : Value extends readonly Session[]
    ? Conversation[]
    : Value extends (...args: infer Args) => infer Result
      ? (...args: Args) => Narrowed<Result>
      : Value

/** The manager as other areas see it: wherever it returns a `Session`, they get a `Conversation`. */
export type SessionManager = {
  readonly [Name in Exclude<keyof Manager, 'check'>]: Narrowed<Manager[Name]>
} & {
  check(...args: Parameters<Manager['check']>): CheckConversation
}

/** Creates the manager, and the engine methods that need the full `Session`. */
export const createSessionManager = (
  deps: SessionManagerDeps & Omit<SessionMethodDeps, 'sessions'>,
): { sessions: SessionManager; methods: ReturnType<typeof conversationMethods> } => {
  const sessions = new Manager(deps)
  return { sessions, methods: conversationMethods({ ...deps, sessions }) }
}
