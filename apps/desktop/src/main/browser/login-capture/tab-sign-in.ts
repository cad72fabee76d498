import type { PageHandle } from '../../platform'
import { VAULT_WORLD } from '../page-scripts'
import { FORM_AGAIN_JS } from '../page-scripts/capture'
import type { TypedLogin } from './captured-login'

const CONFIRM_MS = 20_000
const SETTLE_MS = 1000
/** A navigation that starts at most this long before or after a sent form was caused by that form. */
const FORM_NAVIGATION_MS = 3000
/** A navigation that starts this soon after the next page has loaded is a redirect of the same sign-in. */
const REDIRECT_MS = 1000
const FIRST_STEP_MS = 300_000

interface ProvisionalLogin {
  login: TypedLogin
  at: number
  /** How far the navigation that the form caused has come. */
  stage: 'none' | 'started' | 'committed'
  loadedAt?: number
  expiryTimer: NodeJS.Timeout
  settleTimer?: NodeJS.Timeout
}

/**
 * Watches what follows a sent sign-in form in one tab. If the next page shows a sign-in form again, the sign-in failed.
 */
export class TabSignIn {
  private readonly navigation = { startedAt: 0, committed: false, count: 0 }
  private firstStep: { origin: string; username: string; at: number } | undefined
  private provisional: ProvisionalLogin | undefined

  constructor(
    private readonly page: PageHandle,
    private readonly onSuccess: (login: TypedLogin) => void,
  ) {
    page.on('started', () => this.handleStart())
    page.on('committed', () => this.handleCommit())
    page.on('loaded', () => this.handleLoad())
    page.on('gone', () => this.forgetLogin())
  }

  /** Remembers the username of a sign-in that asks for the password only in a second step. */
  storeFirstStep(origin: string, username: string): void {
    this.firstStep = { origin, username, at: Date.now() }
  }

  /** The username that the person sent alone in a first step, a few minutes ago at most; otherwise "". */
  firstUsername(origin: string): string {
    const step = this.firstStep
    return step?.origin === origin && Date.now() - step.at < FIRST_STEP_MS ? step.username : ''
  }

  submitted(login: TypedLogin): void {
    this.forgetLogin()
    const at = Date.now()
    const { startedAt, committed } = this.navigation
    this.provisional = {
      login,
      at,
      stage: at - startedAt > FORM_NAVIGATION_MS ? 'none' : committed ? 'committed' : 'started',
      expiryTimer: setTimeout(() => this.forgetLogin(), CONFIRM_MS).unref(),
    }
  }

  /** Goes on waiting if the navigation belongs to the sign-in; otherwise forgets the login. */
  private handleStart(): void {
    const { navigation, provisional } = this
    const now = Date.now()
    Object.assign(navigation, { startedAt: now, committed: false, count: navigation.count + 1 })
    if (!provisional) return
    const { stage, at, loadedAt = now } = provisional
    const causedByForm = stage === 'none' && now - at <= FORM_NAVIGATION_MS
    const redirect = stage === 'committed' && now - loadedAt <= REDIRECT_MS
    clearTimeout(provisional.settleTimer)
    if (causedByForm || redirect) Object.assign(provisional, { stage: 'started', loadedAt: undefined })
    else this.forgetLogin()
  }

  private handleCommit(): void {
    this.navigation.committed = true
    if (this.provisional?.stage === 'started') this.provisional.stage = 'committed'
  }

  /** Waits before it confirms the login, since the loaded page may redirect once more. */
  private handleLoad(): void {
    const { provisional } = this
    if (provisional?.stage !== 'committed') return
    provisional.loadedAt = Date.now()
    clearTimeout(provisional.settleTimer)
    provisional.settleTimer = setTimeout(() => void this.confirm(provisional), SETTLE_MS).unref()
  }

  /** Reports the login, unless the page shows the sign-in form again. */
  private async confirm(provisional: ProvisionalLogin): Promise<void> {
    const login = { ...provisional.login }
    this.forgetLogin()
    if (Date.now() - provisional.at > CONFIRM_MS) return
    const { count } = this.navigation
    const formShownAgain = await this.page.run(FORM_AGAIN_JS, { world: VAULT_WORLD }).catch(() => true)
    if (formShownAgain === false && count === this.navigation.count) this.onSuccess(login)
  }

  private forgetLogin(): void {
    const { provisional } = this
    if (!provisional) return
    clearTimeout(provisional.expiryTimer)
    clearTimeout(provisional.settleTimer)
    provisional.login.password = ''
    this.provisional = undefined
  }
}
