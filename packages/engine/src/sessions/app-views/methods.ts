import type { AppViewMethods } from '@pelmoria/contract'
import type { Handlers } from '../../core'
import type { SessionManager } from '../manager/session-manager'

/** What the views of tool servers may request. The agent of their conversation answers. */
export const appViewMethods = (sessions: SessionManager): Handlers<AppViewMethods> => ({
  'app.resource': ({ sessionKey, server, uri }) =>
    sessions.existing(sessionKey).readAppResource(String(server), String(uri)),
  'app.call': async ({ sessionKey, server, tool, arguments: args }) => ({
    result: await sessions.existing(sessionKey).callAppTool(String(server), String(tool), args),
  }),
})
