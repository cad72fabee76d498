import path from 'node:path'
import {
  type AuthStatus,
  type EngineEvent,
  type OtherPcsEvent,
  PC_COLUMNS,
  type PcRecord,
  type PcRow,
  type RemoteStatus,
  SIGN_IN_FIRST,
} from '@pelmoria/contract'
import type {
  Engine,
  EngineWorld,
  MainPc,
  NetworkPlaces,
  PcJobServer,
  RemoteHost,
  RoomServer,
} from '@pelmoria/engine'
import {
  ConsentDesk,
  createOtherPcs,
  DeviceRegistry,
  errorMessage,
  type HostKeys,
  loadOrCreateHostKeys,
  type OtherPcs,
  type OtherPcsOptions,
  PairingInbox,
  type RelayHost,
} from '@pelmoria/relay'
import { imageProxyUrl, networkProofUrl } from './cloud/addresses'
import { type CloudClient, type CloudClientOptions, createCloudClient } from './cloud-client'
import { createRelayHost } from './create-relay-host'
import { NetworkSync } from './network/network-sync'
import { createPcJobServer } from './pc-jobs/pc-job-server'
import { wireRunner } from './pc-jobs/wire-runner'
import { PcRegistration } from './registration/pc-registration'
import { unsentOffFile } from './registration/unsent-off'
import { consoleLog } from './remote-log'
import { createRooms } from './rooms/create-rooms'
import { REMOTE_COPY } from './texts'

/**
 * The maximum length of the PC's name in a label, in code points. With its suffix, the label then fits into the 64 code
 * points that another PC stores.
 */
const LABEL_NAME_MAX = 54

interface RemoteHostOptions extends CloudClientOptions {
  /** This PC's name until it gets one in the account. */
  pcName: string
  /** The program of the team network's daemon. Without it nothing is synced. */
  network?: NetworkPlaces
  /** The program of the worker threads that encrypt jobs for other PCs. Without it that work blocks the engine. */
  jobWorkerPath?: string
  log?(line: string): void
  /** Shorter intervals for polling and reconnecting, for tests. */
  pace?: { inboxMs: number } & Pick<OtherPcsOptions, 'sleep' | 'retryDelayMs'>
}

/** A service that depends on the account, such as team rooms or jobs between PCs. */
interface AccountService {
  /** Called when the sign-in, the registration or the paired devices have changed. */
  refresh(): void
  stop(): void
}

/** The parts that need the host keys, and so exist only after `start`. */
interface Started {
  keys: HostKeys
  registration: PcRegistration
  relay: RelayHost
  inbox: PairingInbox
}

export const createRemoteHost = (options: RemoteHostOptions): DesktopRemoteHost =>
  new DesktopRemoteHost(options)

/** Creates all services of this PC that use the cloud, and starts and stops them when the person signs in and out. */
export class DesktopRemoteHost implements RemoteHost {
  readonly cloud: CloudClient
  readonly otherPcs: OtherPcs
  readonly rooms: RoomServer
  readonly pcJobs: PcJobServer
  private readonly services: AccountService[]
  private readonly registry: DeviceRegistry
  private readonly consents: ConsentDesk
  private readonly network: NetworkSync
  private readonly log: (line: string) => void
  private started: Started | undefined
  private stopped = false
  /** The user for whom the services run. Each sign-in sets a new record, so that the steps of an older one stop. */
  private currentSignIn: { userId: string } | undefined
  private engine: Pick<Engine, 'call' | 'onEvent'> | undefined
  private emit: (event: EngineEvent) => void = () => {}
  /** Writes to the engine's event log, or to this host's own log until `attach`. */
  private event = (kind: string, detail: object) => this.log(`${kind} ${JSON.stringify(detail)}`)
  private emitOtherPcs: (event: OtherPcsEvent) => void = () => {}

  constructor(private readonly options: RemoteHostOptions) {
    const { config, dataDir } = options
    this.log = options.log ?? consoleLog
    this.cloud = createCloudClient(options)
    const { auth, rpc, select, changes, clock } = this.cloud
    this.registry = new DeviceRegistry(path.join(dataDir, 'relay-devices.json'))
    this.consents = new ConsentDesk((event) => this.emit(event))
    this.network = new NetworkSync({
      places: options.network,
      proofUrl: networkProofUrl(config),
      auth,
      rpc,
      fetch: options.fetch,
      event: (kind, detail) => this.event(kind, detail),
    })
    /** Converts the row's time from the cloud's clock to this PC's. */
    const withLocalTime = (row: PcRow): PcRow => {
      const seenAt = clock.local(Date.parse(row.last_seen_at ?? ''))
      return Number.isNaN(seenAt) ? row : { ...row, last_seen_at: new Date(seenAt).toISOString() }
    }
    this.otherPcs = createOtherPcs({
      ...options.pace,
      file: path.join(dataDir, 'other-pcs.json'),
      relayOrigin: config.relayOrigin,
      call: rpc,
      listRows: async () => (await select<PcRow>('pcs', PC_COLUMNS)).map(withLocalTime),
      now: clock.now,
      userId: () => auth.userId,
      isSelf: (row) => row.id === this.pc().pcId || row.relay_host_id === this.pc().relayHostId,
      label: () => REMOTE_COPY.ownLabel([...this.pc().name].slice(0, LABEL_NAME_MAX).join('')),
      emit: (event) => this.emitOtherPcs(event),
      log: this.log,
    })
    const { server, live } = createRooms(this.cloud, () => this.pc().pcId, this.log)
    this.rooms = server
    const jobs = createPcJobServer({
      rpc,
      userId: () => auth.userId,
      pcId: () => this.pc().pcId,
      hasKey: () => this.started !== undefined,
      wire: wireRunner(() => this.started?.keys.secretKey, options.jobWorkerPath),
      realtime: changes.onJobs,
    })
    this.pcJobs = jobs
    // To add a service of the account, create it above from `cloud` and add it to this list.
    this.services = [server, live, jobs, changes]
    auth.onChange((status) => this.handleAuthChange(status))
  }

  attach(emit: (event: EngineEvent) => void, log?: (kind: string, detail: object) => void): void {
    this.emit = emit
    if (log) this.event = log
  }

  setEngine(engine: Pick<Engine, 'call' | 'onEvent'>): void {
    this.engine = engine
  }

  readonly onOtherPcs = (listener: (event: OtherPcsEvent) => void): void => {
    this.emitOtherPcs = listener
  }

  /** Starts the services of the signed-in account. `copyId` is the engine's. */
  async start(copyId?: string): Promise<void> {
    const keyFile = path.join(this.options.dataDir, 'relay-host-key.json')
    const keys = await loadOrCreateHostKeys(keyFile, copyId, () => this.registry.startOver())
    this.started ??= this.createServices(keys)
    await this.whenSignedIn()
  }

  /** Stops for good. A pairing request that still waits for the person expires by itself. */
  stop(): void {
    this.stopped = true
    this.cloud.auth.cancelSignIn()
    for (const service of this.services) service.stop()
    this.stopAccountServices()
  }

  authStatus(): AuthStatus {
    return this.cloud.auth.status()
  }

  signIn(): Promise<AuthStatus> {
    return this.cloud.auth.signIn()
  }

  signOut(): Promise<AuthStatus> {
    return this.cloud.auth.signOut()
  }

  accessToken(): Promise<string | null> {
    return this.cloud.auth.accessToken()
  }

  /** The account's credits, with which generated pictures can be paid. */
  get imageCredits(): NonNullable<EngineWorld['imageCredits']> {
    const { config, client } = this.cloud
    return {
      url: imageProxyUrl(config),
      apikey: config.publishableKey,
      client,
      accessToken: async () => {
        const token = await this.accessToken()
        if (!token && this.cloud.auth.userId !== null) throw new Error(REMOTE_COPY.unreachable)
        return token
      },
    }
  }

  /**
   * Call this when the main window gets or loses the focus. While it has the focus, the cloud's change stream stays
   * open.
   */
  setFocused(on: boolean): void {
    this.cloud.changes.screen(on)
  }

  /** Sends a push to the person's own phone. With `closing`, withdraws the push that has this ref. */
  pushSelf(kind: string, ref: string, closing: boolean): Promise<unknown> {
    return this.cloud.rpc('push_self', { kind, ref, closing })
  }

  pc(): PcRecord {
    const state = this.started?.registration.state
    return {
      name: state?.name ?? this.options.pcName,
      pcId: state?.pcId ?? null,
      relayHostId: this.started?.keys.relayHostId ?? null,
      isMain: Boolean(state?.pcId && state.isDefault),
    }
  }

  mainPc(): MainPc | null {
    return this.started?.registration.main ?? null
  }

  async setMain(): Promise<PcRecord> {
    await this.requireRegistration().setMain()
    return this.pc()
  }

  async rename(name: string): Promise<PcRecord> {
    const registration = this.requireRegistration()
    if (!name.trim()) throw new Error(REMOTE_COPY.nameEmpty)
    await registration.rename(name)
    return this.pc()
  }

  status(): RemoteStatus {
    const connected = this.started?.relay.connectedDeviceIds()
    const pairings = this.consents.requests
    return {
      enabled: this.enabled(),
      relay: this.started?.relay.state ?? 'off',
      devices: this.registry.list(this.cloud.auth.userId).map(({ id, label, pairedAt, lastSeenAt }) => ({
        id,
        label,
        pairedAt,
        lastSeenAt,
        connected: connected?.has(id) ?? false,
      })),
      ...(pairings.length > 0 && { pairings }),
      ...(this.registry.pairAgain && { pairAgain: true }),
    }
  }

  async setEnabled(enabled: boolean): Promise<RemoteStatus> {
    await this.requireRegistration().setRemote(enabled)
    this.recompute()
    return this.status()
  }

  async revoke(id: string): Promise<RemoteStatus> {
    if (this.started) await this.started.relay.revoke(id)
    else this.registry.revoke(id)
    const { pcId } = this.pc()
    if (pcId) {
      await this.cloud
        .rpc('pairing_revoke', { pc: pcId, device_id: id })
        .catch((error: unknown) => this.log(`server revoke failed: ${errorMessage(error)}`))
    }
    this.recompute()
    return this.status()
  }

  answerPairing(id: string, allow: boolean): boolean {
    return this.consents.answer(id, allow)
  }

  private createServices(keys: HostKeys): Started {
    const { cloud, registry, log, emitStatus, recompute: refreshServices, enabled } = this
    const { appVersion, pcName, config, dataDir, fetch } = this.options
    const registration = new PcRegistration({
      rpc: cloud.rpc,
      relayHostId: keys.relayHostId,
      publicKeyB64: keys.publicKeyB64,
      name: pcName,
      appVersion,
      // Remembers that remote access was switched off while the cloud could not be told.
      unsentOff: unsentOffFile(path.join(dataDir, 'remote-off.json'), () => cloud.auth.userId),
      onChange: refreshServices,
      log,
      projects: async () =>
        (await this.engine?.call('project.list', {}))?.projects.map(({ github }) => github?.repo),
    })
    const engine = () => this.engine
    const relay = createRelayHost({
      cloud,
      keys,
      registry,
      appVersion,
      engine,
      changed: emitStatus,
      fetch,
      log,
    })
    const inbox = new PairingInbox({
      rpc: cloud.rpc,
      pcId: () => registration.state.pcId,
      userId: () => cloud.auth.userId,
      enabled,
      keys,
      registry,
      relay,
      relayOrigin: config.relayOrigin,
      ask: (request) => this.consents.ask({ ...request, expiresAt: cloud.clock.local(request.expiresAt) }),
      now: cloud.clock.now,
      onPaired: refreshServices,
      revokeDevice: (id) => relay.revoke(id).then(refreshServices),
      log,
    })
    return { keys, registration, relay, inbox }
  }

  private handleAuthChange(status: AuthStatus): void {
    this.emit({ type: 'auth.changed', status })
    if (status.signedIn) void this.whenSignedIn()
    else this.whenSignedOut()
  }

  private async whenSignedIn(): Promise<void> {
    const { userId } = this.cloud.auth
    if (!this.started || this.stopped || userId === null) return
    const currentSignIn = { userId }
    this.currentSignIn = currentSignIn
    await this.started.registration.start()
    if (this.currentSignIn !== currentSignIn) return
    this.started.inbox.start(this.options.pace?.inboxMs)
    this.recompute()
    this.network.start()
  }

  private whenSignedOut(): void {
    this.stopAccountServices()
    this.consents.refuseAll()
    this.recompute()
  }

  private stopAccountServices(): void {
    this.currentSignIn = undefined
    this.network.stop()
    this.otherPcs.closeAll()
    this.started?.inbox.stop()
    this.started?.relay.stop()
    this.started?.registration.stop()
  }

  private requireRegistration(): PcRegistration {
    if (!this.started || this.stopped) throw new Error('not_ready')
    if (this.cloud.auth.userId === null) throw new Error(SIGN_IN_FIRST)
    return this.started.registration
  }

  private readonly enabled = (): boolean =>
    this.currentSignIn !== undefined && this.started?.registration.state.remoteEnabled === true

  /** Updates all that depends on the sign-in, the registration and the paired devices, and reports the new status. */
  private readonly recompute = (): void => {
    if (this.stopped) return
    const { enabled, devices } = this.status()
    this.started?.relay.setDemand('devices', enabled && devices.length > 0)
    for (const service of this.services) service.refresh()
    this.emitStatus()
  }

  private readonly emitStatus = (): void => {
    if (!this.stopped) this.emit({ type: 'remote.changed', status: this.status() })
  }
}
