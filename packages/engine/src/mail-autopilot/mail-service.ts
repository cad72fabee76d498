import {
  MAIL_STATES,
  type MailDraftEdit,
  type MailItem,
  type MailRef,
  type MailState,
  type MailStatus,
  type MethodParams,
} from '@pelmoria/contract'
import { localDate, localTime, repeat } from '../core'
import { GoogleUnreachable, SignedOut } from '../google'
import { setAutopilot } from './account-switch'
import { digestText } from './digest'
import { errText, MailContext, type MailDeps } from './mail-context'
import { poll } from './poll'
import { readWaiting, TRIES_MAX } from './read-waiting'
import { Replies } from './replies'
import { MAIL_COPY } from './texts'

const POLL_MS = 120_000
const DIGEST_MS = 3_600_000
/**
 * How long reading pauses after a usage limit or a lost login. Short, since a new sign-in or a switch to another login
 * may solve either at any time.
 */
const LIMIT_REST_MS = 15 * 60_000
/** The wait before a mail's last try, so that a short outage does not use up all tries. */
const LAST_TRY_MS = 3_600_000

/** The mail autopilot: reads new inbox mail, and drafts replies that only the person sends. */
export class MailService {
  private readonly context: MailContext
  private readonly replies: Replies
  private stopTicking = () => {}
  private running: Promise<void> | undefined
  private digestAt = 0
  private pauseUntil = 0
  /** Accounts for which the person was already told that the sign-in is lost. */
  private readonly signedOut = new Set<string>()
  /** Whether the last mails could not be read because Claude is signed out. The person is told only the first time. */
  private readerSignedOut = false

  constructor(private readonly deps: MailDeps) {
    this.context = new MailContext(deps)
    this.replies = new Replies(this.context)
  }

  start(): void {
    const { context } = this
    context.stopping = false
    try {
      const n = context.store.resetReading()
      if (n > 0) context.log('mail.resetReading', { n })
      this.replies.cards.restore()
    } catch (error) {
      context.log('mail.start.failed', { error: errText(error) }) // A full disk must not keep the engine from starting.
    }
    this.stopTicking = repeat(this.deps.clock, this.deps.pollMs ?? POLL_MS, () => this.tick())
    this.tick()
  }

  /** Does not wait for running reads, which may take 90 seconds. */
  stop(): void {
    this.context.stopping = true
    this.stopTicking()
  }

  /** Runs a round, or returns the one that is running. */
  tick(): Promise<void> {
    this.running ??= this.runRound()
      .catch((error) => this.context.log('mail.round.failed', { error: errText(error) }))
      .finally(() => {
        this.running = undefined
      })
    return this.running
  }

  status(): MailStatus {
    const { store } = this.context
    const now = this.deps.clock.now()
    const accounts = this.deps.google.list().map(({ id: accountId, label, email }) => {
      const { enabled: on, dailyCap, tone, cappedDay, cappedCount, otherPc } = store.account(accountId)
      const readToday = store.countSince(accountId, localTime(now, 0))
      const cappedToday = cappedDay === localDate(now) ? cappedCount : 0
      return { accountId, label, email, on, dailyCap, tone, readToday, cappedToday, otherPc }
    })
    return { accounts }
  }

  async setAutopilot(wish: MethodParams<'mail.setAutopilot'>): Promise<MailStatus> {
    await setAutopilot(this.context, wish)
    return this.status()
  }

  /** Switches the autopilot on for the accounts that the replaced PC had. That PC notices it at its next poll. */
  async takeOver(): Promise<void> {
    const replaced = this.deps.replacedPc?.()
    for (const { accountId, label, otherPc } of this.status().accounts) {
      if (replaced === undefined || otherPc !== replaced) continue
      await setAutopilot(this.context, { accountId, on: true }).catch((error) =>
        this.context.notify(MAIL_COPY.notTakenOver(label, errText(error))),
      )
    }
  }

  items(state?: MailState): MailItem[] {
    return state === undefined || MAIL_STATES.includes(state) ? this.context.store.list(state) : []
  }

  /** Whether a Gmail draft may be changed and sent only through its card. */
  holdsDraft(accountId: string, draftId: string): boolean {
    return [...this.items('drafted'), ...this.items('sending')].some(
      (item) => item.accountId === accountId && item.draftId === draftId,
    )
  }

  async updateDraft({ body, version, ...ref }: MailDraftEdit): Promise<MailItem> {
    return this.replies.updateDraft(this.item(ref), body, version)
  }

  async ignore(ref: MailRef): Promise<MailItem> {
    return this.replies.ignore(this.item(ref))
  }

  private item({ accountId, messageId }: MailRef): MailItem {
    const named = typeof accountId === 'string' && typeof messageId === 'string'
    const item = named && this.context.store.get(accountId, messageId)
    if (!item) throw new Error(MAIL_COPY.noItem)
    return item
  }

  private async runRound(): Promise<void> {
    const { context, replies } = this
    let isReachable = true
    for (const item of context.store.waiting('sending')) await replies.recoverSending(item)
    for (const { accountId } of context.store.enabledAccounts()) {
      if (!context.connectedAccount(accountId)) continue
      try {
        await poll(context, accountId)
        this.signedOut.delete(accountId)
      } catch (error) {
        context.log('mail.poll.failed', { accountId, error: errText(error) })
        if (error instanceof GoogleUnreachable) isReachable = false
        if (error instanceof SignedOut && !this.signedOut.has(accountId)) {
          this.signedOut.add(accountId)
          context.notify(error.message)
        }
      }
    }
    if (isReachable) await this.readMails() // Without a network, every mail would only use up its tries.
    this.sendDigest()
  }

  private async readMails(): Promise<void> {
    const { context, replies } = this
    const now = this.deps.clock.now()
    if (now < this.pauseUntil) return
    for (const item of context.store.waiting('failed')) {
      const isDue = item.tries < TRIES_MAX - 1 || now - item.updatedAt >= LAST_TRY_MS
      if (item.tries < TRIES_MAX && isDue) context.store.move(item, 'failed', 'new')
    }
    const obstacle = await readWaiting(context, replies.cards)
    if (obstacle) this.pauseUntil = this.deps.clock.now() + LIMIT_REST_MS
    const wasSignedOut = this.readerSignedOut
    this.readerSignedOut = obstacle === 'signed out'
    if (this.readerSignedOut && !wasSignedOut) context.notify(MAIL_COPY.readerSignedOut)
  }

  private sendDigest(): void {
    const { context } = this
    const now = this.deps.clock.now()
    if (now - this.digestAt < DIGEST_MS) return
    const read = context.store.unnotified('read')
    const unread = context.store.unnotified('failed').filter(({ tries }) => tries >= TRIES_MAX)
    if (read.length + unread.length === 0) return
    context.notify(digestText(read, unread, (id) => context.labelOf(id)))
    this.digestAt = now
    for (const item of [...read, ...unread]) context.store.markNotified(item)
  }
}
