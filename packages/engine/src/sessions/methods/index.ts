import { appViewMethods } from '../app-views/methods'
import { controlMethods } from './control-methods'
import { assistantMethods, type SessionMethodDeps, sessionMethods } from './session-methods'

/** The engine methods of conversations. */
export const conversationMethods = (deps: SessionMethodDeps) => [
  sessionMethods(deps),
  assistantMethods(deps),
  controlMethods(deps.sessions),
  appViewMethods(deps.sessions),
]
