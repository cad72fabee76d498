import { type Approval, DRAFT_MAX, fields, type MailItem, type MailState } from '@pelmoria/contract'
import { errText, type MailContext } from './mail-context'
import { draftHash, writeReply } from './reply'
import { ReplyCards } from './reply-cards'
import { ReplySender } from './reply-sender'
import { MAIL_COPY } from './texts'

const BUSY: MailState[] = ['reading', 'sending']
const OPEN: MailState[] = ['new', 'read', 'drafted', 'failed']

const checkedBody = (body: unknown): string => {
  if (typeof body !== 'string' || body.length > DRAFT_MAX) throw new Error(MAIL_COPY.badBody)
  return body
}

/** What the person does with a drafted reply: approve it, edit it, or ignore the mail. */
export class Replies {
  readonly cards: ReplyCards
  private readonly sender: ReplySender

  constructor(private readonly context: MailContext) {
    this.cards = new ReplyCards(context, (approval) => this.decided(approval))
    this.sender = new ReplySender(context, this.cards)
  }

  /**
   * Recovers an interrupted send. If the send is still running, waits for its end; then there is nothing to recover.
   */
  recoverSending(item: MailItem): Promise<void> {
    return this.context.withItem(item, () => this.sender.recoverSending(item))
  }

  updateDraft(of: MailItem, body: unknown, version: number): Promise<MailItem> {
    const text = checkedBody(body)
    return this.context.withItem(of, async (item) => {
      if (item.state !== 'drafted' || !item.draftId) throw new Error(MAIL_COPY.notDrafted)
      if (item.draftVersion !== version) throw new Error(MAIL_COPY.stale)
      await this.rewrite(item, text)
      return this.context.current(item)
    })
  }

  ignore(of: MailItem): Promise<MailItem> {
    return this.context.withItem(of, async (item) => {
      if (BUSY.includes(item.state)) throw new Error(MAIL_COPY.busy)
      if (!OPEN.includes(item.state)) throw new Error(MAIL_COPY.done)
      await this.drop(item)
      return this.context.current(item)
    })
  }

  /** Acts on the person's decision about a reply. */
  private async decided(approval: Approval): Promise<void> {
    const { context } = this
    const { accountId, messageId } = fields(approval.input)
    try {
      // A newer card may have replaced the approved one. Find its mail by id, so that the person learns that it was not
      // sent.
      const item =
        context.store.byApproval(approval.id) ??
        (approval.status === 'approved' && context.store.get(String(accountId), String(messageId)))
      if (item) await context.withItem(item, (current) => this.applyDecision(current, approval))
    } catch (error) {
      context.log('mail.decision.failed', {
        accountId,
        messageId,
        status: approval.status,
        error: errText(error),
      })
    }
  }

  private async applyDecision(item: MailItem, approval: Approval): Promise<void> {
    if (approval.status === 'approved') return this.sender.send(item, approval)
    if (item.approvalId !== approval.id || item.state !== 'drafted') return
    if (approval.status === 'edited') return this.editFromCard(item, approval.input)
    if (approval.status === 'declined') return this.drop(item)
    this.cards.openCard(item) // the card was closed without a decision
    this.context.emitChanged()
  }

  private async editFromCard(item: MailItem, input: unknown): Promise<void> {
    const { context } = this
    try {
      await this.rewrite(item, checkedBody(fields(input).body))
    } catch (error) {
      context.notify(MAIL_COPY.editFailed(context.labelOf(item.accountId), errText(error)))
      if (context.current(item).approvalId === item.approvalId) this.cards.openCard(item)
      context.emitChanged()
    }
  }

  private async rewrite(item: MailItem, text: string): Promise<void> {
    const { context } = this
    const body = text.replace(/\r\n?/g, '\n')
    await writeReply(context, item, body)
    const draft = { draftVersion: item.draftVersion + 1, draftHash: draftHash(body), draftBody: body }
    if (!context.store.move(item, 'drafted', 'drafted', draft, item.draftVersion))
      throw new Error(MAIL_COPY.stale)
    // Open the new card first: closing the card that is still the current one would count as ignoring the mail.
    this.cards.openCard(item)
    this.cards.closeCard(item.approvalId)
    context.emitChanged()
  }

  /** Ignores the item from now on, and removes its card and its draft. */
  private async drop(item: MailItem): Promise<void> {
    const { context } = this
    if (!context.store.move(item, item.state, 'ignored')) throw new Error(MAIL_COPY.busy)
    this.cards.closeCard(item.approvalId)
    await context.deleteDraft(item)
    context.emitChanged()
  }
}
