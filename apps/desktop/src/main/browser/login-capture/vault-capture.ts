import {
  type LoginSaveOffer,
  loginOrigin,
  originOf,
  type SaveOfferAnswer,
  type SaveOfferChoice,
} from '@pelmoria/contract'
import type { Engine } from '@pelmoria/engine'
import type { PageHandle } from '../../platform'
import { VAULT_WORLD } from '../page-scripts'
import { CAPTURE_JS } from '../page-scripts/capture'
import { SAVE_OFFER_COPY } from '../texts'
import { readCaptured, type TypedLogin } from './captured-login'
import { TabSignIn } from './tab-sign-in'

/** If the AI has used the browser within this time, a sign-in may be the AI's. */
export const AI_RECENT_MS = 20_000
const OFFER_MS = 180_000
/**
 * Sign-ins often redirect to another site, so a change of site within this time keeps the offer to save the login. A
 * later one ends it.
 */
const SITE_CHANGE_MS = 15_000

export interface VaultCaptureDeps {
  /** Undefined until the engine is up, and when it has no vault. */
  vault(): Engine['vaultCapture'] | undefined
  filledByVault(key: string, password: string): boolean
  /** Sends the conversation's browser state again. */
  emit(key: string): void
  isFront(key: string, page: PageHandle): boolean
  aiDriving(key: string): boolean
}

interface PendingOffer extends LoginSaveOffer {
  key: string
  page: PageHandle
  password: string
  /** The id of the saved login whose password is updated. */
  updateId?: string
  at: number
  timer: NodeJS.Timeout
}

/** Detects sign-ins that the person types, and holds the one pending offer to save such a login. */
export class VaultCapture {
  private readonly tabs = new WeakMap<PageHandle, TabSignIn>()
  private pending: PendingOffer | undefined
  private lastId = 0

  constructor(private readonly deps: VaultCaptureDeps) {}

  watch(key: string, page: PageHandle): void {
    if (this.tabs.has(page)) return
    const onSuccess = (login: TypedLogin) => this.mayOffer(key, page) && this.offer(key, page, login)
    this.tabs.set(page, new TabSignIn(page, onSuccess))
    page.on('dom-ready', () => {
      this.arm(key, page).catch((error) => console.error('[pelmoria] watching for a sign-in failed:', error))
    })
    page.on('committed', (url) => this.handleNavigation(page, url))
    page.on('within-document', (url) => this.handleNavigation(page, url))
    page.on('gone', () => this.pending?.page === page && this.drop(true))
  }

  /** The offer for the tab in front. An offer ends when its tab is no longer in front. */
  offerFor(key: string, frontPage: PageHandle): LoginSaveOffer | null {
    if (this.pending?.key !== key) return null
    const { page, id, origin, username, update, name } = this.pending
    if (page === frontPage) return { id, origin, username, update, name }
    this.drop(false)
    return null
  }

  /** If the vault refuses the name, the offer stays, so that the person can enter another one. */
  answer(key: string, id: string, choice: SaveOfferChoice, name?: string): SaveOfferAnswer {
    const { pending } = this
    if (pending?.id !== id || pending.key !== key) return { ok: false, why: SAVE_OFFER_COPY.ended }
    if (choice !== 'dismiss') {
      const vault = this.deps.vault()
      if (!vault) return { ok: false, why: SAVE_OFFER_COPY.noVault }
      const { origin, username, password, updateId } = pending
      if (choice === 'never') vault.never(origin)
      else {
        const saved = vault.save({
          origin,
          username,
          password,
          name: (name ?? pending.name).trim(),
          id: updateId,
        })
        if (!saved.ok) return saved
      }
    }
    this.drop(true)
    return { ok: true }
  }

  /** Handles the sign-ins in the tab's document, one after another. */
  private async arm(key: string, page: PageHandle): Promise<void> {
    const origin = loginOrigin(originOf(page.url()) ?? '')
    if (page.destroyed || !origin || !this.deps.vault()?.wanted(origin)) return
    const report = await page.run(CAPTURE_JS, { world: VAULT_WORLD }).catch(() => null) // the document is gone
    if (!report || report === 'busy') return // busy: an earlier call still watches this document
    this.handleReport(key, page, originOf(page.url()), report)
    return this.arm(key, page)
  }

  /** Handles one report of the page script. */
  private handleReport(key: string, page: PageHandle, pageOrigin: string | null, report: unknown): void {
    const tab = this.tabs.get(page)
    const captured = readCaptured(report)
    if (!tab || captured?.origin !== pageOrigin) return
    const { how, origin, password } = captured
    if (how === 'username') {
      if (captured.username) tab.storeFirstStep(origin, captured.username)
      return
    }
    const username = captured.username || tab.firstUsername(origin)
    if (!username || this.deps.filledByVault(key, password) || !this.mayOffer(key, page)) return
    if (how === 'submit') tab.submitted({ origin, username, password })
    else this.offer(key, page, { origin, username, password })
  }

  private mayOffer(key: string, page: PageHandle): boolean {
    return this.deps.isFront(key, page) && !this.deps.aiDriving(key)
  }

  private offer(key: string, page: PageHandle, login: TypedLogin): void {
    const verdict = this.deps.vault()?.check(login.origin, login.username, login.password)
    if (!verdict) return
    this.drop(this.pending?.key !== key) // for the same conversation, the event below is enough
    this.pending = {
      ...login,
      id: `o${++this.lastId}`,
      key,
      page,
      name: verdict.name,
      update: verdict.kind === 'update',
      updateId: verdict.kind === 'update' ? verdict.id : undefined,
      at: Date.now(),
      timer: setTimeout(() => this.drop(true), OFFER_MS).unref(),
    }
    this.deps.emit(key)
  }

  /** Ends the offer to save the login when its tab opens another site, unless that may be a redirect of the sign-in. */
  private handleNavigation(page: PageHandle, url: string): void {
    const { pending } = this
    if (pending?.page !== page || originOf(url) === pending.origin) return
    if (Date.now() - pending.at > SITE_CHANGE_MS) this.drop(true)
  }

  /** Ends the offer to save. With `emit`, sends the new browser state of its conversation. */
  private drop(emit: boolean): void {
    const { pending } = this
    if (!pending) return
    clearTimeout(pending.timer)
    pending.password = ''
    this.pending = undefined
    if (emit) this.deps.emit(pending.key)
  }
}
