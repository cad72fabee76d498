/*
 * Ties the desktop lease to the engine: the tool server gets a pair of functions that take and
 * return it, and events about turns and sessions release it. The desktop part may be undefined, in
 * which case the tool server is not available and nothing is told of a new holder.
 */
import type { Area } from '../area'
import type { Core } from '../core'
import type { SessionManager } from '../sessions'
import { isOwn } from '../tool-servers'
import { DESKTOP_SERVER } from './declared-tools'
import { DesktopLease } from './desktop-lease'
import type { EngineDesktop } from './engine-desktop'

interface DesktopNeeds {
  desktop: EngineDesktop | undefined
  sessions: Pick<SessionManager, 'hasTurn'>
}

/**
 * Lets one conversation at a time operate the person's other applications, if the desktop application supports that.
 */
export const desktopArea = ({ clock }: Core, { desktop, sessions }: DesktopNeeds) => {
  const lease = new DesktopLease({
    running: (key) => sessions.hasTurn(key),
    changed: desktop?.onLease,
    clock,
  })
  return {
    toolServers: [
      {
        ...DESKTOP_SERVER,
        tool: 'desktop',
        optional: true,
        available: (kind) => desktop !== undefined && isOwn(kind),
        // The key is bound here, so a server can take or return the lease only for its own
        // conversation.
        server: ({ key }) => desktop?.mcp(key, { begin: () => lease.begin(key), end: () => lease.end(key) }),
      },
    ],
    permissionHooks: { desktopTargets: desktop?.targets },
    onEvent: (event) => {
      if (event.type === 'turn.ended') lease.turnEnded(event.sessionKey)
      if (event.type === 'session.removed') lease.turnEnded(event.key)
    },
  } satisfies Area
}
