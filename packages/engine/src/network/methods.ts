import { fields, type MethodResult, type NetworkMethods, text, texts } from '@pelmoria/contract'
import { bounded, type Handlers } from '../core'
import type { NetworkDaemon } from './network-daemon'

const WHO_MS = 3000

const count = (value: unknown): number => (typeof value === 'number' ? value : 0)

export const networkMethods = (daemon: NetworkDaemon): Handlers<NetworkMethods> => ({
  'network.status': async (): Promise<MethodResult<'network.status'>> => {
    const link = daemon.link()
    const off = { running: false, team: null, me: null, machines: 0, sessions: 0, features: [] }
    if (!link) return { installed: false, ...off }
    try {
      const who = fields(await bounded(link.call('who'), { signal: daemon.stopped, ms: WHO_MS }))
      return {
        installed: true,
        running: true,
        team: text(who.team) ?? null,
        me: text(who.person) ?? null,
        machines: count(who.machines),
        sessions: count(who.sessions),
        features: texts(who.features),
      }
    } catch {
      return { installed: true, ...off } // The daemon rests, or cannot be trusted.
    } finally {
      link.close()
    }
  },
})
