import { BROWSER_SERVER, browserMeetRefused, originOf, toBrowserUrl } from '@pelmoria/contract'
import type { Area } from '../area'
import { SESSION_TEXTS, type SessionManager } from '../sessions'
import { BROWSER_TOOLS } from './declared-tools'
import type { EngineBrowser } from './engine-browser'

interface BrowserNeeds {
  browser?: EngineBrowser
  sessions: Pick<SessionManager, 'get'>
}

/** Offers the desktop application's browser to agents. Each call must pass the permission check. */
export const browserArea = ({ browser, sessions }: BrowserNeeds) => {
  browser?.external?.setGate(
    async (key, tool, input, signal) =>
      sessions.get(key)?.decideFor(tool, input, signal) ?? { allow: false, message: SESSION_TEXTS.notFound },
  )
  return {
    toolServers: browser && [
      {
        name: BROWSER_SERVER,
        tools: BROWSER_TOOLS,
        tool: 'browser',
        available: (kind) => kind !== 'check',
        server: ({ key }) => browser.mcp(key),
      },
    ],
    permissionHooks: {
      browser: browser && {
        browserOrigin: async (key) => browser.origin(key),
        allowedOn: (key, tool, input, site) => browser.allowedOn(key, tool, input, site),
        addressOrigin: (address) => originOf(toBrowserUrl(address) ?? ''),
        browserMeetRefused,
      },
    },
    // Programs that the old conversation has started must no longer control the browser.
    sessionHooks: { startedOver: (key) => browser?.external?.rotate(key) },
  } satisfies Area
}
