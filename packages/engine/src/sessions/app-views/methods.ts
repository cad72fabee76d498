import type { AppViewMethods } from '@pelmoria/contract'
import type { Handlers } from '../../core'
import type { SessionManager } from '../manager/session-manager'
import { callAppTool, readAppResource } from './app-views'

/** What the views of tool servers may request. The agent of their conversation answers. */
export const appViewMethods = (sessions: SessionManager): Handlers<AppViewMethods> => ({
  'app.resource': ({ sessionKey, server, uri }) =>
    readAppResource(sessions.existing(sessionKey), String(server), String(uri)),
  'app.call': async ({ sessionKey, server, tool, arguments: args }) => ({
    result: await callAppTool(sessions.existing(sessionKey), String(server), String(tool), args),
  }),
})
