/*
 * Builds the remote work service and returns the hooks, event handler, start and stop through
 * which the engine drives it. When the daemon program is not installed there is no service, and
 * these calls do nothing.
 */
import { homedir } from 'node:os'
import type { Area } from '../area'
import type { Core } from '../core'
import type { NetworkDaemon } from '../network'
import { RemoteWork } from './remote-work'
import type { RemoteWorkDeps } from './remote-work-deps'

/**
 * `home` is left out because it is filled in below.
 */
type RemoteWorkNeeds = Omit<RemoteWorkDeps, keyof Core | 'home'> & { daemon: NetworkDaemon }

/** Work that is sent to the team's other computers or received from them. Needs the daemon program. */
export const remoteWorkArea = (core: Core, needs: RemoteWorkNeeds) => {
  const service = needs.daemon.installed ? new RemoteWork({ ...core, ...needs, home: homedir() }) : undefined
  return {
    service,
    sessionHooks: {
      turnEnded: (conversation, end) => service?.turnEnded(conversation, end),
      handedOver: (from, to) => service?.handedOver(from, to),
    },
    onEvent: ({ type }) => type === 'session.removed' && service?.conversationRemoved(),
    start: () => service?.start(),
    stop: () => service?.stop(),
  } satisfies Area & { service: RemoteWork | undefined }
}
