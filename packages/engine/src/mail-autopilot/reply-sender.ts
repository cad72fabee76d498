import { type Approval, fields, type MailItem } from '@pelmoria/contract'
import { type GmailMessage, gmail, orGone } from '../google'
import { answeredAfter } from './answered-after'
import { errText, type MailContext } from './mail-context'
import { draftHash, writeReply } from './reply'
import { type ReplyCards, showsDraft } from './reply-cards'
import { MAIL_COPY } from './texts'

/**
 * Sends approved replies. A reply is sent only as its Gmail draft, which can be sent once. A send is never repeated:
 * when its result is unknown, the mailbox is checked. Callers must run in the item's queue.
 */
export class ReplySender {
  constructor(
    private readonly context: MailContext,
    private readonly cards: ReplyCards,
  ) {}

  async send(item: MailItem, approval: Approval): Promise<void> {
    const { context } = this
    const { draftId, draftBody: body } = item
    if (!showsDraft(approval, item) || body === null || draftHash(body) !== item.draftHash || !item.replyTo) {
      return this.refuseStale(item, approval)
    }
    if (!draftId || !context.store.move(item, 'drafted', 'sending', { error: null }, item.draftVersion))
      return
    context.emitChanged()
    try {
      await this.deliver(item, draftId, body)
    } finally {
      context.emitChanged()
    }
  }

  /**
   * Finds out what became of an item that was left "sending". If Gmail cannot be reached, the next round tries again.
   */
  async recoverSending(item: MailItem): Promise<void> {
    const { accountId, messageId } = item
    try {
      await this.resolveSending(item)
    } catch (error) {
      this.context.log('mail.recover.failed', { accountId, messageId, error: errText(error) })
    }
  }

  private refuseStale(item: MailItem, approval: Approval): void {
    const { context } = this
    const { accountId, messageId } = item
    const card = fields(approval.input).draftVersion ?? null
    context.log('mail.send.stale', { accountId, messageId, card, row: item.draftVersion })
    if (item.state !== 'drafted') return
    context.notify(MAIL_COPY.staleCard(context.labelOf(accountId), item))
    if (item.approvalId === approval.id) this.cards.openCard(item)
  }

  private async deliver(item: MailItem, draftId: string, body: string): Promise<void> {
    const { context } = this
    const { accountId, messageId, threadId } = item
    let answer: GmailMessage | undefined
    try {
      // First resolve our own unfinished replies in this thread: they would look like the person's.
      for (const other of context.store.inThread(accountId, threadId, 'sending')) {
        if (other.messageId !== messageId) await this.resolveSending(other)
      }
      answer = await answeredAfter(context, item)
    } catch (error) {
      return this.backToCard(item, errText(error))
    }
    if (answer) {
      await this.dropAnswered(item)
      return context.log('mail.answeredElsewhere', { accountId, messageId })
    }

    let sent: { id: string }
    try {
      await writeReply(context, item, body) // The draft may have been changed in Gmail since the card showed it.
      sent = await gmail.sendDraft(context.api(accountId), draftId)
    } catch (failure) {
      const error = errText(failure)
      context.log('mail.send.failed', { accountId, messageId, error })
      context.store.move(item, 'sending', 'sending', { error })
      return this.recoverSending(item)
    }
    this.markSent(item, sent.id)
    context.notify(MAIL_COPY.sent(context.labelOf(accountId), item))
    context.log('mail.sent', { accountId, messageId, version: item.draftVersion })
  }

  private async resolveSending(of: MailItem): Promise<void> {
    const { context } = this
    const item = context.current(of)
    const { accountId, messageId, draftId } = item
    if (item.state !== 'sending') return
    // Read the draft first. If Gmail finished the send between the two requests, the draft would otherwise look
    // deleted.
    const draft = draftId && (await gmail.getDraft(context.api(accountId), draftId).catch(orGone))
    const answer = await answeredAfter(context, item)

    if (answer && draft) await this.dropAnswered(item)
    else if (answer) this.markSent(item, answer.id)
    else if (draft) this.backToCard(item, item.error)
    else {
      context.store.move(item, 'sending', 'ignored')
      context.notify(MAIL_COPY.draftGone(context.labelOf(accountId), item))
    }
    context.log('mail.recovered', { accountId, messageId, to: context.current(item).state })
    context.emitChanged()
  }

  private markSent(item: MailItem, sentId: string): void {
    const { store, deps } = this.context
    // For a sent reply, `draftId` is the id of the sent message.
    store.move(item, 'sending', 'sent', { approvalId: null, draftId: sentId, error: null })
    // Makes the mail tab reload an open thread, which still shows the draft.
    deps.emit({ type: 'mailbox.changed' })
  }

  private async dropAnswered(item: MailItem): Promise<void> {
    const { context } = this
    context.store.move(item, 'sending', 'answered-elsewhere')
    await context.deleteDraft(item)
    context.notify(MAIL_COPY.answeredElsewhere(context.labelOf(item.accountId), item))
  }

  /** A null error means that the application ended during the send. */
  private backToCard(item: MailItem, error: string | null): void {
    const { context } = this
    context.store.move(item, 'sending', 'drafted', { error })
    context.notify(MAIL_COPY.sendFailed(context.labelOf(item.accountId), item, error ?? MAIL_COPY.restarted))
    this.cards.openCard(item)
  }
}
