/*
 * Links a GitHub account through one flow at a time. `start` asks for a code, keeps the flow and
 * schedules a poll; each poll schedules the next one, passes a token to `finish`, or ends the
 * flow. After each wait the code compares its flow with `this.flow`, so work for a cancelled or
 * replaced flow has no effect. The vault keeps token and login together, while the pending code
 * and the last error live only in memory.
 */
import { type Fields, fields, type GithubDeviceCode, type GithubTeamStatus, text } from '@pelmoria/contract'
import type { Clock, Timer } from '../core'
import type { GithubToken } from '../vault'
import { GITHUB_OAUTH_COPY } from './texts'

const SCOPE = 'read:org'
const GRANT_TYPE = 'urn:ietf:params:oauth:grant-type:device_code'
/**
 * Used when GitHub's answer has no positive interval; 900 seconds is likewise the fallback for the
 * code's lifetime.
 */
const INTERVAL_S = 5
const LIFETIME_S = 900
const SLOW_DOWN_S = 5
/**
 * Runs in real time, because `AbortSignal.timeout` does not follow the injected clock.
 */
const REQUEST_MS = 15_000

const GITHUB = { web: 'https://github.com', api: 'https://api.github.com' }

/**
 * Any other final error code is shown with the general `failed` text.
 */
const REFUSALS = new Map([
  ['expired_token', GITHUB_OAUTH_COPY.expired],
  ['access_denied', GITHUB_OAUTH_COPY.denied],
])

export interface GithubOAuthSettings {
  /** An empty id switches the feature off. */
  clientId: string
  vault: GithubToken
  origins?: typeof GITHUB
  fetch?: typeof fetch
}

/**
 * Partial, because the engine also runs without a client id or a vault; `available` then reports
 * false.
 */
interface GithubOAuthDeps extends Partial<GithubOAuthSettings> {
  clock: Clock
  /**
   * `relink` is true after a token was stored or the person disconnected, and false after a failed
   * flow or a refused token.
   */
  onChange(relink: boolean): void
  log(kind: string, detail: object): void
}

/**
 * Compared by reference, so each start must create a new object.
 */
interface Flow {
  deviceCode: string
  shown: GithubDeviceCode
  intervalS: number
  /**
   * In milliseconds of the injected clock, unlike `intervalS`, which is in seconds.
   */
  expiresAt: number
  timer?: Timer
}

/**
 * Zero, negative numbers, NaN and numeric strings give undefined, so the caller's default applies.
 */
const positive = (value: unknown): number | undefined =>
  typeof value === 'number' && value > 0 ? value : undefined

/** Gets a GitHub token by the device authorization grant (RFC 8628) and stores it encrypted. */
export class GithubOAuth {
  /** Increased by every start and cancel, so that a late answer of an old flow is ignored. */
  private generation = 0
  private flow: Flow | null = null
  private error: string | null = null
  private readonly origins: typeof GITHUB

  constructor(private readonly deps: GithubOAuthDeps) {
    this.origins = deps.origins ?? GITHUB
  }

  available(): boolean {
    return Boolean(this.deps.clientId && this.deps.vault)
  }

  async status(): Promise<GithubTeamStatus> {
    const login = (await this.stored())?.login ?? null
    return { available: this.available(), login, pending: this.flow?.shown ?? null, error: this.error }
  }

  async token(): Promise<string | null> {
    return (await this.stored())?.token ?? null
  }

  /**
   * Cancels the earlier flow before asking for a new code, so the old code is no longer polled
   * even if this request fails.
   */
  async start(): Promise<GithubDeviceCode> {
    if (!this.available()) throw new Error(GITHUB_OAUTH_COPY.off)
    this.cancel()
    this.error = null
    // Read after `cancel` has increased it. If a second start or a cancel comes during the
    // request, the numbers differ and this start throws instead of replacing the newer flow.
    const { generation } = this

    const answer = await this.askForCode()
    const deviceCode = text(answer.device_code)
    const code = text(answer.user_code)
    if (deviceCode === undefined || code === undefined || generation !== this.generation) {
      throw new Error(GITHUB_OAUTH_COPY.startFailed)
    }

    const { web } = this.origins
    // The person is sent to this page, so it must lie on the web origin. The slash in the check
    // matters: a longer host name that merely begins with the origin does not pass.
    const page = text(answer.verification_uri)
    this.flow = {
      deviceCode,
      shown: { code, url: page?.startsWith(`${web}/`) ? page : `${web}/login/device` },
      intervalS: positive(answer.interval) ?? INTERVAL_S,
      expiresAt: this.deps.clock.now() + (positive(answer.expires_in) ?? LIFETIME_S) * 1000,
    }
    this.deps.log('github.team.started', {})
    this.schedule(this.flow)
    return this.flow.shown
  }

  /**
   * The flow is cancelled before the vault is cleared, so a poll under way cannot store a token
   * afterwards.
   */
  disconnect(): void {
    this.cancel()
    this.error = null
    this.deps.vault?.clear()
    this.deps.log('github.team.disconnected', {})
    this.deps.onChange(true)
  }

  /** Called when the cloud found the stored token invalid. */
  rejected(): void {
    const { vault, log, onChange } = this.deps
    // Makes repeated refusals harmless: only the call that finds a token clears it and notifies.
    if (!vault?.get()) return
    vault.clear()
    log('github.team.rejected', {})
    onChange(false)
  }

  /**
   * Stops a waiting poll through its timer, and one under way through the cleared `flow`. It keeps
   * the last error and does not call `onChange`.
   */
  cancel(): void {
    this.generation++
    if (this.flow?.timer) this.deps.clock.clearTimeout(this.flow.timer)
    this.flow = null
  }

  stop(): void {
    this.cancel()
  }

  /** Does not access the keychain when nothing is stored, since that may ask the person to unlock it. */
  private async stored() {
    const { vault } = this.deps
    if (!this.available() || !vault?.exists()) return null
    await vault.ready()
    return vault.get()
  }

  /**
   * A refusal and a lost connection both become empty fields, so `start` handles them with its
   * check for missing codes.
   */
  private async askForCode(): Promise<Fields> {
    try {
      const response = await this.post('/login/device/code', { scope: SCOPE })
      if (response.ok) return fields(await response.json())
      this.deps.log('github.team.start-failed', { status: response.status })
    } catch (error) {
      this.deps.log('github.team.start-failed', { error: String(error) })
    }
    return {}
  }

  /**
   * Sets a single timeout that the poll renews after its answer, so polls of one flow do not
   * overlap and a changed interval counts from the next wait.
   */
  private schedule(flow: Flow): void {
    flow.timer = this.deps.clock.setTimeout(() => void this.poll(flow), flow.intervalS * 1000)
  }

  private async poll(flow: Flow): Promise<void> {
    if (this.deps.clock.now() >= flow.expiresAt) return this.end(flow, GITHUB_OAUTH_COPY.expired)
    const form = { device_code: flow.deviceCode, grant_type: GRANT_TYPE }
    // An unreadable body becomes empty fields and ends the flow as `unknown`, whereas a failed
    // request counts as pending and leads to another poll.
    const answer = await this.post('/login/oauth/access_token', form).then(
      (response) => response.json().then(fields, (): Fields => ({})),
      (): Fields => ({ error: 'authorization_pending' }), // After a lost connection, just poll again.
    )
    if (flow !== this.flow) return

    const token = text(answer.access_token)
    if (token) return this.finish(flow, token)
    const error = text(answer.error) ?? 'unknown'
    if (error === 'slow_down') {
      const asked = positive(answer.interval) ?? 0
      // Every `slow_down` lengthens the wait: at 5 seconds, an asked 30 gives 30, while an asked 5
      // or none gives 10.
      flow.intervalS = asked > flow.intervalS ? asked : flow.intervalS + SLOW_DOWN_S
    }
    if (error === 'authorization_pending' || error === 'slow_down') return this.schedule(flow)
    this.deps.log('github.team.failed', { error })
    this.end(flow, REFUSALS.get(error) ?? GITHUB_OAUTH_COPY.failed)
  }

  /**
   * Looks up the login before storing anything, so a token whose owner cannot be read is dropped.
   */
  private async finish(flow: Flow, token: string): Promise<void> {
    const login = await this.loginOf(token).catch(() => undefined)
    if (login === undefined) return this.end(flow, GITHUB_OAUTH_COPY.failed)
    await this.deps.vault?.ready()
    // Stands after the last wait and directly before `set`, so a disconnect or a new start in the
    // meantime keeps the token out of the vault.
    if (flow !== this.flow) return
    try {
      this.deps.vault?.set({ token, login })
    } catch {
      return this.end(flow, GITHUB_OAUTH_COPY.noVault)
    }
    this.deps.log('github.team.connected', { login })
    this.end(flow, null)
  }

  private async loginOf(token: string): Promise<string | undefined> {
    const response = await this.request(`${this.origins.api}/user`, {
      headers: {
        authorization: `Bearer ${token}`,
        accept: 'application/vnd.github+json',
        'x-github-api-version': '2022-11-28',
        'user-agent': 'pelmoria',
      },
    })
    return response.ok ? text(fields(await response.json()).login) : undefined
  }

  /**
   * Notifies at most once per flow. No timer needs clearing, since this runs from a poll whose
   * timer has already fired.
   */
  private end(flow: Flow, error: string | null): void {
    if (flow !== this.flow) return
    this.flow = null
    this.error = error
    this.deps.onChange(error === null)
  }

  private post(path: string, form: Record<string, string>): Promise<Response> {
    // GitHub answers these endpoints with form-encoded text unless JSON is asked for in `accept`.
    return this.request(this.origins.web + path, {
      method: 'POST',
      headers: { accept: 'application/json', 'content-type': 'application/x-www-form-urlencoded' },
      body: new URLSearchParams({ client_id: this.deps.clientId ?? '', ...form }).toString(),
    })
  }

  private request(url: string, init: RequestInit): Promise<Response> {
    return (this.deps.fetch ?? fetch)(url, { ...init, signal: AbortSignal.timeout(REQUEST_MS) })
  }
}
