import { NetworkDaemon, type NetworkPlaces } from '@pelmoria/engine'
import { errorMessage } from '@pelmoria/relay'
import type { Fetch } from '../cloud/http'
import type { CloudAuth, CloudRpc } from '../cloud/rest'
import { type AskDaemon, attachNetworkProof } from './network-proof'
import { syncNetworkTeam } from './network-team'

const NETWORK_SYNC_MS = 15 * 60_000

interface NetworkSyncOptions {
  places: NetworkPlaces | undefined
  proofUrl: string
  auth: Pick<CloudAuth, 'userId' | 'accessToken'>
  rpc: CloudRpc
  fetch: Fetch | undefined
  /** Writes an entry to the event log. */
  event(kind: string, detail: object): void
}

/** Keeps the team network's daemon linked to the account. Only one sync runs at a time. */
export class NetworkSync {
  private timer: NodeJS.Timeout | undefined
  private storedTicket: string | null = null
  private syncing: Promise<void> | undefined
  private syncAgain = false
  /** The daemon's connection during a sync; `stop` aborts its calls. */
  private daemon: NetworkDaemon | undefined

  constructor(private readonly options: NetworkSyncOptions) {}

  start(): void {
    this.timer ??= setInterval(() => void this.sync(), NETWORK_SYNC_MS).unref()
    void this.sync()
  }

  stop(): void {
    clearInterval(this.timer)
    this.timer = undefined
    this.storedTicket = null
    this.syncAgain = false
    this.daemon?.stop()
  }

  /** Callers during a running sync share it, and cause one more sync after it. Never rejects. */
  sync(): Promise<void> {
    this.syncAgain = this.syncing !== undefined
    this.syncing ??= this.syncOnce().finally(() => {
      this.syncing = undefined
      if (this.syncAgain) void this.sync()
    })
    return this.syncing
  }

  private async syncOnce(): Promise<void> {
    const { places, proofUrl, auth, fetch, event } = this.options
    const daemon = places && new NetworkDaemon(places)
    if (!places || !daemon?.installed) return
    this.daemon = daemon
    const { userId } = auth
    const isCurrent = () => !daemon.stopSignal.aborted && auth.userId === userId
    const token = await auth.accessToken().catch(() => null) // the next sync tries again
    if (!token || !isCurrent()) return

    const ask: AskDaemon = (op, fields) => daemon.ask(op, fields)
    const { ok, step, said, got } = await attachNetworkProof({ ...places, proofUrl, token, ask, fetch })
    event(ok ? 'network.proof' : 'network.proof.failed', { step, said })
    if (!got || !isCurrent()) return

    // The account may have changed: never store one account's team with another account.
    const rpc: CloudRpc = (fn, args) =>
      isCurrent() ? this.options.rpc(fn, args) : Promise.reject(new Error('signed_out'))
    try {
      const team = await syncNetworkTeam({
        ask,
        rpc,
        endpoint: got.endpoint,
        proof: got.jws,
        kept: this.storedTicket,
      })
      this.storedTicket = isCurrent() ? team.kept : null
      if (team.joined || team.said) {
        event(team.joined ? 'network.autojoin' : 'network.autojoin.skipped', { said: team.said })
      }
    } catch (error) {
      event('network.team.failed', { said: errorMessage(error) })
    }
  }
}
