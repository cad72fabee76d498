import type { AppViewMethods } from '@pelmoria/contract'
import type { Handlers } from '../../core'
import type { SessionManager } from '../manager/session-manager'

/** What the views of tool servers ask for, each from the agent of its conversation. */
export const appViewMethods = (sessions: SessionManager): Handlers<AppViewMethods> => ({
  'app.resource': ({ sessionKey, server, uri }) =>
    sessions.existing(sessionKey).readAppResource(String(server), String(uri)),
  'app.call': async ({ sessionKey, server, tool, arguments: args }) => ({
    result: await sessions.existing(sessionKey).callAppTool(String(server), String(tool), args),
  }),
})
