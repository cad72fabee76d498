import { existsSync } from 'node:fs'
import path from 'node:path'
import type { ApprovalStore } from '../approvals'
import type { AppStore } from '../apps'
import type { Area } from '../area'
import type { Core } from '../core'
import type { NetworkDaemon } from '../network'
import type { Conversation } from '../sessions'
import { isOwn } from '../tool-servers'
import { CentralLink } from './central-link'
import { DispatchAlerts } from './dispatch-alerts'
import { make } from './dispatch-service'
import { DISPATCH_SERVER, dispatchMcpFor } from './tools'

interface DispatchNeeds {
  daemon: Pick<NetworkDaemon, 'installed' | 'home' | 'spawnCentral'>
  apps: Pick<AppStore, 'installed'>
  approvals: ApprovalStore
  assistant: Conversation
}

/** Read-only orders to the agents on the person's remote PCs. */
export const dispatchArea = (core: Core, { daemon, apps, approvals, assistant }: DispatchNeeds) => {
  const { log } = core
  let stopped = false
  const central = daemon.installed ? new CentralLink(daemon.spawnCentral) : null
  // After the stop, a call would start a central process that nobody ends.
  const enabled = () => !stopped && apps.installed('dispatch')
  const hasState = () => existsSync(path.join(daemon.home, 'dispatch.db'))
  const { calls, handlers } = make({ central, hasState, enabled, log })
  const ready = () => central?.running === true && enabled()
  const alerts = new DispatchAlerts({ ...core, calls, approvals, assistant, ready })

  /** Starts or ends the central, the process to which paired agents connect, as the app is switched on or off. */
  const syncCentral = (): void => {
    if (!central) return
    if (!enabled()) central.close()
    else if (!central.running && hasState()) {
      // Any call starts the central process.
      central.call('list').catch((error) => log('dispatch.start-failed', null, { error: String(error) }))
    }
  }

  return {
    methods: [handlers],
    toolServers: [
      {
        ...DISPATCH_SERVER,
        available: (kind) => central !== null && isOwn(kind) && enabled(),
        server: () => dispatchMcpFor({ calls, installed: enabled }),
      },
    ],
    onEvent: ({ type }) => type === 'apps.changed' && syncCentral(),
    start() {
      syncCentral()
      if (central) alerts.start()
    },
    stop() {
      stopped = true
      alerts.stop()
      return central?.close()
    },
  } satisfies Area
}
