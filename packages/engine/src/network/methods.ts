/*
 * Answers the network calls of the application: the handlers of the network screen, plus a status
 * that asks the daemon "who" and reduces the answer to plain fields. Failures of that question
 * become a status, not an error.
 */
import { fields, finite, type MethodResult, type NetworkMethods, text, texts } from '@pelmoria/contract'
import type { Handlers, Log } from '../core'
import type { NetworkDaemon } from './network-daemon'
import { NetworkScreen } from './network-screen'

export const networkMethods = (daemon: NetworkDaemon, log: Log): Handlers<NetworkMethods> => ({
  ...new NetworkScreen(daemon, log).handlers(),
  'network.status': async (): Promise<MethodResult<'network.status'>> => {
    // Shared by both failing cases, which differ only in `installed`.
    const off = { running: false, team: null, me: null, machines: 0, sessions: 0, features: [] }
    if (!daemon.installed) return { installed: false, ...off }
    try {
      // Values that cannot be used become null or 0 below, so a partial answer still counts as
      // running.
      const who = fields(await daemon.ask('who'))
      return {
        installed: true,
        running: true,
        team: text(who.team) ?? null,
        me: text(who.person) ?? null,
        machines: finite(who.machines) ?? 0,
        sessions: finite(who.sessions) ?? 0,
        features: texts(who.features),
      }
    } catch {
      return { installed: true, ...off } // The daemon is not running, or cannot be trusted.
    }
  },
})
