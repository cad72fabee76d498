import { createHash, randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { type AuthStatus, SIGNED_OUT } from '@pelmoria/contract'
import { Listeners } from '@pelmoria/engine/basics'
import { bearer, discard, type Fetch, jsonPost, timeLimit } from '../cloud/http'
import { AuthError } from './auth-error'
import { waitForCode } from './loopback'
import { readSession, type StoredSession, toStored, writeSession } from './session-file'
import { isOwnAuthorizePage } from './sign-in-page'

const REFRESH_EARLY_MS = 60_000

export interface DesktopAuthOptions {
  file: string
  /** The address of the cloud's sign-in function. */
  authUrl: string
  openUrl(address: string): unknown
  webOrigin?: string
  /**
   * Whether the address to which the sign-in function redirects is a sign-in page. Only then may the web app open it.
   */
  signInPage?(address: string): boolean
  fetch?: Fetch
  /** Returns the cloud's time. */
  now?(): number
}

/**
 * The sign-in to the cloud account: an authorization code with PKCE through the person's browser. The session is stored
 * in a file.
 */
export class DesktopAuth {
  private session: StoredSession | null
  /** Incremented when the session is replaced, so that a late response to an older refresh is ignored. */
  private generation = 0
  private signingIn: AbortController | undefined
  private refreshing: Promise<StoredSession | null> | undefined
  private readonly listeners = new Listeners<[AuthStatus]>()
  /**
   * Calls the listener at each sign-out and for each new user. When the user changes, it is first called with a
   * sign-out.
   */
  readonly onChange = this.listeners.add

  constructor(private readonly options: DesktopAuthOptions) {
    this.session = readSession(options.file)
  }

  get userId(): string | null {
    return this.session?.userId ?? null
  }

  status(): AuthStatus {
    const { session } = this
    return session ? { signedIn: true, email: session.email, userId: session.userId } : SIGNED_OUT
  }

  async signIn(): Promise<AuthStatus> {
    this.cancelSignIn()
    this.signingIn = new AbortController()
    const { signal } = this.signingIn
    const codeVerifier = randomBytes(32).toString('base64url')
    const challenge = createHash('sha256').update(codeVerifier).digest('base64url')
    const state = randomBytes(16).toString('base64url')

    const code = await waitForCode({
      state,
      signal,
      open: async (redirectUri) => {
        const query = new URLSearchParams({ redirect_uri: redirectUri, state, code_challenge: challenge })
        const page = await this.pageToOpen(`authorize?${query}`)
        if (!signal.aborted) await this.options.openUrl(page)
      },
    })
    const response = await this.request('session', jsonPost({ code, codeVerifier }))
    if (!response.ok) throw new AuthError('exchange_failed')
    const session = toStored(await response.json())
    if (signal.aborted) throw new AuthError('cancelled')
    this.replaceSession(session)
    return this.status()
  }

  cancelSignIn(): void {
    this.signingIn?.abort()
  }

  async signOut(): Promise<AuthStatus> {
    const { session } = this
    this.replaceSession(null)
    if (session) {
      const init = { method: 'POST', headers: bearer(session.accessToken), signal: timeLimit() }
      await this.request('logout', init).then(discard, () => {}) // this PC is signed out either way
    }
    return SIGNED_OUT
  }

  /**
   * A token that is valid for at least another minute. Null when signed out, or when the token could not be refreshed.
   */
  async accessToken(): Promise<string | null> {
    if (this.session && this.isFresh(this.session)) return this.session.accessToken
    return (await this.refresh())?.accessToken ?? null
  }

  /** Concurrent callers share one request. */
  refresh(): Promise<StoredSession | null> {
    if (this.refreshing) return this.refreshing
    const refreshing = this.refreshFrom(this.session, true).finally(() => {
      if (this.refreshing === refreshing) this.refreshing = undefined
    })
    this.refreshing = refreshing
    return refreshing
  }

  private async refreshFrom(session: StoredSession | null, firstTry: boolean): Promise<StoredSession | null> {
    if (!session) return null
    const { generation } = this
    const { file } = this.options
    const answer = await this.askForRefresh(session).catch(() => null) // offline: the next caller tries again
    if (!answer || generation !== this.generation || !existsSync(file)) return null

    if (answer.ok) {
      const fresh = toStored(JSON.parse(answer.body))
      // Keep the new session even if writing its file fails: the old refresh token is no longer valid.
      if (fresh.userId === session.userId) this.session = fresh
      this.replaceSession(fresh)
      return fresh
    }
    if (answer.status !== 401) return null

    // Another process with the same data folder may have used the refresh token, and stored the next one.
    const stored = readSession(file)
    if (firstTry && stored?.userId === session.userId && stored.refreshToken !== session.refreshToken) {
      this.session = stored
      return this.isFresh(stored) ? stored : this.refreshFrom(stored, false)
    }
    this.replaceSession(null)
    return null
  }

  private isFresh({ expiresAt }: StoredSession): boolean {
    return expiresAt - REFRESH_EARLY_MS > (this.options.now ?? Date.now)()
  }

  private async askForRefresh({ refreshToken }: StoredSession) {
    const response = await this.request('refresh', jsonPost({ refreshToken }))
    return { ok: response.ok, status: response.status, body: await response.text() }
  }

  /**
   * The page that the browser opens: the web app with the page to which `start` redirects. If the web app must not open
   * that page, `start` itself.
   */
  private async pageToOpen(start: string): Promise<string> {
    const { authUrl, webOrigin, signInPage = (page) => isOwnAuthorizePage(page, authUrl) } = this.options
    // if this fails, the browser opens `start` itself
    const target = webOrigin && (await this.readRedirect(start).catch(() => null))
    return target && signInPage(target)
      ? `${webOrigin}/?desktop_login=${encodeURIComponent(target)}`
      : this.endpointUrl(start)
  }

  private async readRedirect(path: string): Promise<string | null> {
    const response = await this.request(path, { redirect: 'manual', signal: timeLimit() })
    discard(response)
    return response.status >= 300 && response.status < 400 ? response.headers.get('location') : null
  }

  private replaceSession(session: StoredSession | null): void {
    writeSession(this.options.file, session)
    this.generation++
    this.refreshing = undefined
    if (session?.userId === this.userId) {
      this.session = session
      return
    }
    // Sign out first: everything that runs for one account must end before the next one starts.
    if (session && this.session) this.setSession(null)
    this.setSession(session)
  }

  private setSession(session: StoredSession | null): void {
    this.session = session
    this.listeners.emit(this.status())
  }

  private endpointUrl(path: string): string {
    return `${this.options.authUrl}/v1/desktop/auth/${path}`
  }

  private request(path: string, init: RequestInit): Promise<Response> {
    return (this.options.fetch ?? fetch)(this.endpointUrl(path), init)
  }
}
