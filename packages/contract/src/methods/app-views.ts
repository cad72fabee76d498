import type { AppView } from '../sessions/app-view'

/** What the views of tool servers ask for, through the agent of their conversation. */
export interface AppViewMethods {
  'app.resource': (p: { sessionKey: string; server: string; uri: string }) => AppView
  /** Waits for the person's consent where the conversation asks for it. */
  'app.call': (p: { sessionKey: string; server: string; tool: string; arguments?: object }) => {
    result: object
  }
}
