/*
 * Answers the interface's request for the team's other computers: it reads the daemon's directory,
 * shapes it with networkView and drops this PC. Failures end here as a log entry and an empty
 * list.
 */
import type { NetworkComputer, NetworkMethods } from '@pelmoria/contract'
import type { Handlers, Log } from '../core'
import type { NetworkDaemon } from './network-daemon'
import { networkView } from './network-view'

/** Lists the team's other computers for the interface. */
export class NetworkScreen {
  constructor(
    private readonly daemon: Pick<NetworkDaemon, 'installed' | 'directory'>,
    private readonly log: Log,
  ) {}

  /** The other computers; an empty list when the daemon does not answer. */
  async computers(): Promise<{ computers: NetworkComputer[] }> {
    // A PC without the daemon is a normal case, so it returns before anything can be logged.
    if (!this.daemon.installed) return { computers: [] }
    try {
      const others = networkView(await this.daemon.directory()).machines.filter(({ here }) => !here)
      return {
        computers: others.map(({ id, machine, person, mine, online, takesWork, label }) => {
          // Copies named fields only, which keeps sessions and connection details out of the
          // answer.
          return { id, machine, person, mine, online, takesWork, label }
        }),
      }
    } catch (error) {
      this.log('network.computers-failed', null, { error: String(error) })
      return { computers: [] }
    }
  }

  handlers(): Handlers<Pick<NetworkMethods, 'network.computers'>> {
    return { 'network.computers': () => this.computers() }
  }
}
