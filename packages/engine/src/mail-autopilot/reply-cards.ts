import { type Approval, fields, MAIL_REPLY_TOOL, type MailItem, type MailReplyCard } from '@pelmoria/contract'
import type { MailContext } from './mail-context'
import { line, MAIL_COPY } from './texts'

/** Whether the card shows this item's draft as it is stored now. */
export const showsDraft = ({ input }: Approval, item: MailItem): boolean => {
  const card = fields(input)
  return (['accountId', 'messageId', 'draftVersion', 'draftHash'] as const).every(
    (key) => card[key] === item[key],
  )
}

/** Manages the approval cards: one pending card for each drafted item. */
export class ReplyCards {
  constructor(
    private readonly context: MailContext,
    private readonly decided: (approval: Approval) => void,
  ) {
    // Subscribe now, not in `restore`: the window opens before that, and the person may answer at once.
    for (const { id } of this.pending()) this.watch(id)
  }

  /** Called at the start. A kill may have left a draft without its card, or a card without its draft. */
  restore(): void {
    const cards = this.pending()
    const kept = new Set<Approval>()
    for (const item of this.context.store.waiting('drafted')) {
      const card = cards.find(({ id }) => id === item.approvalId)
      if (card && showsDraft(card, item)) kept.add(card)
      else this.openCard(item)
    }
    // Close the outdated cards last. Closing an item's current card would count as ignoring the mail.
    for (const card of cards) if (!kept.has(card)) this.closeCard(card.id)
  }

  /** Opens a card for the item's current draft. All earlier cards become invalid. */
  openCard(of: MailItem): void {
    const { context } = this
    const { approvals, cardSession } = context.deps
    const item = context.current(of)
    const { accountId, messageId, draftVersion, draftHash, draftBody: body } = item
    if (item.state !== 'drafted' || draftHash === null || body === null) return
    const account = context.connectedAccount(accountId) ?? { label: accountId, email: '' }
    const show = {
      accountLabel: line(account.label),
      accountEmail: line(account.email),
      to: line(item.replyTo),
      from: line(item.from),
      subject: line(item.subject),
      summary: line(item.summary),
      category: item.category,
      threadId: item.threadId,
    }
    const card: MailReplyCard = { accountId, messageId, draftVersion, draftHash, body, show }
    const approval = approvals.create(cardSession, MAIL_REPLY_TOOL, MAIL_COPY.ask(account, item), card)
    context.store.move(item, 'drafted', 'drafted', { approvalId: approval.id })
    context.announce('approval.requested', approval)
    this.watch(approval.id)
  }

  closeCard(approvalId: string | null): void {
    const closed = approvalId && this.context.deps.approvals.decide(approvalId, 'decline')
    if (closed) this.context.announce('approval.decided', closed)
  }

  private pending(): Approval[] {
    const { approvals, cardSession } = this.context.deps
    return approvals.pending(cardSession).filter(({ tool }) => tool === MAIL_REPLY_TOOL)
  }

  private watch(approvalId: string): void {
    this.context.deps.approvals.waitFor(approvalId).then(this.decided)
  }
}
