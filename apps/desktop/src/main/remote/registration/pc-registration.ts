import { isDeepStrictEqual } from 'node:util'
import { cut, type Fields, fields, text, texts } from '@pelmoria/contract'
import type { MainPc } from '@pelmoria/engine'
import { errorMessage } from '@pelmoria/relay'
import { type CloudRpc, RpcError } from '../cloud/rest'

import { projectSlugs } from './project-slugs'
import type { UnsentOff } from './unsent-off'

const HEARTBEAT_MS = 30_000
const PROJECTS_EVERY_MS = 5 * 60_000
const NAME_MAX = 64
/** The database's error code for a row that does not exist. */
const NO_SUCH_PC = 'P0002'

interface RegistrationState {
  pcId: string | null
  remoteEnabled: boolean
  /** Whether this PC is the account's main PC. */
  isDefault: boolean
  name: string | null
}

const UNREGISTERED: RegistrationState = { pcId: null, remoteEnabled: false, isDefault: false, name: null }

interface RegistrationOptions {
  rpc: CloudRpc
  relayHostId: string
  publicKeyB64: string
  name: string
  appVersion: string
  unsentOff: UnsentOff
  onChange?(state: RegistrationState): void
  log?(line: string): void
  /** Resolves with the GitHub repository of each project; undefined while the engine is not ready. */
  projects?(): Promise<(string | null | undefined)[] | undefined>
}

/** Thrown when a response arrives after `stop`. It belongs to an account that may no longer be signed in. */
class StoppedMeanwhile extends Error {
  constructor() {
    super('pc_not_registered')
  }
}

/** Registers this PC with the account and keeps the registration alive. */
export class PcRegistration {
  private current = UNREGISTERED
  private mainPc: MainPc | null = null
  private projectsReportedAt = Number.NEGATIVE_INFINITY
  private timer: NodeJS.Timeout | undefined
  private stopCount = 0
  /**
   * Counts the person's changes that the cloud has stored. Ignore a heartbeat's response if a change was stored
   * meanwhile.
   */
  private storedChanges = 0

  constructor(private readonly options: RegistrationOptions) {}

  get state(): RegistrationState {
    return this.current
  }

  get main(): MainPc | null {
    return this.mainPc
  }

  /** Never rejects: the next heartbeat retries a failed registration. */
  async start(): Promise<RegistrationState> {
    this.stop()
    this.timer = setInterval(() => void this.heartbeat(), HEARTBEAT_MS).unref()
    await this.register().catch((error: unknown) => this.logFailure('register', error))
    await this.syncProjects()
    return this.state
  }

  stop(): void {
    this.stopCount++
    clearInterval(this.timer)
    this.mainPc = null
    this.projectsReportedAt = Number.NEGATIVE_INFINITY
    this.updateState(UNREGISTERED)
  }

  async register(): Promise<void> {
    const { relayHostId, publicKeyB64, appVersion } = this.options
    const name = cut(this.options.name, NAME_MAX)
    const answer = await this.callCloud('pc_register', {
      relay_host_id: relayHostId,
      host_public_key: publicKeyB64,
      name: name || 'PC',
      app_version: appVersion,
    })
    this.updateState({
      pcId: text(answer.id) ?? null,
      ...this.readSwitches(answer),
      name: text(answer.name) ?? name,
    })
  }

  async setMain(): Promise<RegistrationState> {
    await this.sendChange('pc_set_default', {})
    this.updateState({ isDefault: true })
    await this.syncProjects()
    return this.state
  }

  /** Switching off applies at once, and is sent to the cloud when the cloud is reachable. */
  async setRemote(enabled: boolean): Promise<RegistrationState> {
    const { unsentOff } = this.options
    if (!enabled) {
      try {
        unsentOff.set(true)
      } catch (error) {
        this.logFailure('saving remote off', error)
      }
      this.updateState({ remoteEnabled: false })
      await this.sendSwitchOff().catch((error: unknown) => this.logFailure('remote off', error))
      return this.state
    }
    const answer = await this.sendChange('pc_set_remote', { enabled })
    unsentOff.set(false)
    return this.updateState({ remoteEnabled: answer.remoteEnabled === true })
  }

  /** Tells the cloud that remote access is off, if it does not know it yet. */
  private async sendSwitchOff(): Promise<void> {
    const { unsentOff } = this.options
    if (!unsentOff.get()) return
    await this.sendChange('pc_set_remote', { enabled: false })
    unsentOff.set(false)
  }

  async rename(name: string): Promise<RegistrationState> {
    const answer = await this.sendChange('pc_rename', { name: cut(name.trim(), NAME_MAX) })
    return this.updateState({ name: text(answer.name) ?? this.state.name })
  }

  /** Never rejects. A failed report is sent again when the next one is due. */
  async syncProjects(): Promise<void> {
    const { pcId } = this.state
    if (!pcId || !this.options.projects) return
    this.projectsReportedAt = Date.now()
    try {
      const repos = await this.options.projects()
      if (!repos || pcId !== this.state.pcId) return
      const answer = await this.callCloud('pc_projects', { pc: pcId, projects: projectSlugs(repos) })
      if (pcId !== this.state.pcId) return
      const mainProjects = texts(answer.mainProjects).map((slug) => slug.toLowerCase())
      this.mainPc = { isMain: answer.isMain === true, mainProjects }
    } catch (error) {
      this.logFailure('projects', error)
    }
  }

  private async heartbeat(): Promise<void> {
    try {
      const { pcId } = this.state
      if (!pcId) return await this.register()
      await this.sendSwitchOff()
      const { storedChanges } = this
      const answer = await this.callCloud('pc_heartbeat', { pc: pcId })
      // A response from before the person switched remote access off would allow the devices again.
      if (storedChanges !== this.storedChanges) return
      const before = this.state
      const { isDefault } = this.updateState({
        ...this.readSwitches(answer),
        name: text(answer.name) ?? before.name,
      })
      const due = Date.now() - this.projectsReportedAt >= PROJECTS_EVERY_MS
      if (due || isDefault !== before.isDefault) await this.syncProjects()
    } catch (error) {
      this.logFailure('heartbeat', error)
      if (error instanceof RpcError && error.code === NO_SUCH_PC) this.updateState({ pcId: null })
    }
  }

  /** Reads the cloud's answer. Remote access stays off while the cloud does not know yet that it was switched off. */
  private readSwitches({ remoteEnabled, isDefault }: Fields): Partial<RegistrationState> {
    return {
      remoteEnabled: remoteEnabled === true && !this.options.unsentOff.get(),
      isDefault: isDefault === true,
    }
  }

  private async sendChange(fn: string, args: object): Promise<Fields> {
    if (!this.state.pcId) await this.register()
    const { pcId } = this.state
    if (!pcId) throw new Error('pc_not_registered')
    const answer = await this.callCloud(fn, { pc: pcId, ...args })
    this.storedChanges++
    return answer
  }

  /** Calls a cloud function. Throws `StoppedMeanwhile` if `stop` was called before the response. */
  private async callCloud(fn: string, args: object): Promise<Fields> {
    const { stopCount } = this
    const answer = await this.options.rpc(fn, args).finally(() => {
      if (stopCount !== this.stopCount) throw new StoppedMeanwhile()
    })
    return fields(answer)
  }

  private updateState(change: Partial<RegistrationState>): RegistrationState {
    const next = { ...this.current, ...change }
    if (isDeepStrictEqual(next, this.current)) return next
    this.current = next
    this.options.onChange?.(next)
    return next
  }

  private logFailure(what: string, error: unknown): void {
    if (!(error instanceof StoppedMeanwhile)) this.options.log?.(`${what} failed: ${errorMessage(error)}`)
  }
}
