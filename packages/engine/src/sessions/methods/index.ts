import { appViewMethods } from '../app-views/methods'
import { controlMethods } from './control-methods'
import { assistantMethods, type SessionMethodDeps, sessionMethods } from './session-methods'

/** All that pages ask of conversations, by family. */
export const conversationMethods = (deps: SessionMethodDeps) => [
  sessionMethods(deps),
  assistantMethods(deps),
  controlMethods(deps.sessions),
  appViewMethods(deps.sessions),
]
