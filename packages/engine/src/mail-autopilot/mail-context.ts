import type { Approval, GoogleAccountView, MailItem } from '@pelmoria/contract'
import type { MailAnswer, MailInput } from '../agent-jobs'
import type { ApprovalStore } from '../approvals'
import { type Core, cut, errorText, SerialQueue } from '../core'
import { type GoogleApiHandle, type GoogleStore, gmail } from '../google'
import { MailStore } from './mail-store'
import { MAIL_COPY } from './texts'

export interface MailDeps extends Pick<Core, 'db' | 'clock' | 'pcId' | 'emit' | 'log'> {
  /** The PC from which this one has taken over. Its label does not keep this one from switching the autopilot on. */
  replacedPc?(): string | undefined
  google: Pick<GoogleStore, 'list' | 'api'>
  reader(input: MailInput): Promise<MailAnswer>
  approvals: Pick<ApprovalStore, 'create' | 'decide' | 'pending' | 'waitFor'>
  /** The conversation that shows the approval cards for replies. */
  cardSession: string
  /** Posts a note in that conversation. */
  notify(text: string): void
  pollMs?: number
}

const ERROR_MAX = 300

export const errText = (error: unknown): string => cut(errorText(error), ERROR_MAX)

/** All mails of a thread share a queue, since a send checks the replies in the whole thread. */
const itemKey = ({ accountId, threadId }: MailItem) => `item:${accountId}:${threadId}`

/**
 * What all parts of the autopilot share. After the stop, `store` and `api` throw, so running work ends at its next step
 * as if the process had been killed. The next start recovers from both in the same way.
 */
export class MailContext {
  stopping = false
  private readonly mailStore: MailStore
  private readonly queue = new SerialQueue()

  constructor(readonly deps: MailDeps) {
    this.mailStore = new MailStore(deps.db, deps.clock)
  }

  get store(): MailStore {
    this.throwIfStopping()
    return this.mailStore
  }

  api(accountId: string): GoogleApiHandle {
    this.throwIfStopping()
    return this.deps.google.api(accountId)
  }

  connectedAccount(accountId: string): GoogleAccountView | undefined {
    return this.deps.google.list().find(({ id }) => id === accountId)
  }

  requireAccount(accountId: string): GoogleAccountView {
    const account = this.connectedAccount(accountId)
    if (!account) throw new Error(MAIL_COPY.noAccount)
    return account
  }

  labelOf(accountId: string): string {
    return this.connectedAccount(accountId)?.label ?? accountId
  }

  withAccount<Result>(accountId: string, work: () => Promise<Result>): Promise<Result> {
    return this.queue.run(`account:${accountId}`, work)
  }

  /** Runs `work` in the item's queue, with the item's state at that time. */
  withItem<Result>(item: MailItem, work: (current: MailItem) => Result | Promise<Result>): Promise<Result> {
    return this.queue.run(itemKey(item), () => work(this.current(item)))
  }

  /** The item as it is stored now. */
  current(item: MailItem): MailItem {
    return this.store.get(item.accountId, item.messageId) ?? item
  }

  /** Only logs a failure, since a leftover draft does no harm. */
  async deleteDraft({ accountId, draftId }: Pick<MailItem, 'accountId' | 'draftId'>): Promise<void> {
    if (!draftId) return
    await gmail
      .deleteDraft(this.api(accountId), draftId)
      .catch((error) => this.log('mail.draft.delete.failed', { accountId, error: errText(error) }))
  }

  announce(type: 'approval.requested' | 'approval.decided', approval: Approval): void {
    const { id, tool, status, sessionKey } = approval
    this.deps.log(type, sessionKey, { id, tool, ...(type === 'approval.decided' && { status }) })
    this.deps.emit({ type, approval })
  }

  notify(text: string): void {
    if (!this.stopping) this.deps.notify(text)
  }

  emitChanged(): void {
    if (!this.stopping) this.deps.emit({ type: 'mail.changed' })
  }

  log(kind: string, detail: object): void {
    if (!this.stopping) this.deps.log(kind, null, detail)
  }

  private throwIfStopping(): void {
    if (this.stopping) throw new Error(MAIL_COPY.stopped)
  }
}
