import type { MailItem } from '@pelmoria/contract'
import { SESSION_WINDOW_MS } from '../accounts'
import { bodyOf, draftsWithText, type GmailMessage, gmail, header, replyRecipient } from '../google'
import { answeredAfter } from './answered-after'
import { errText, type MailContext } from './mail-context'
import { draftHash, replyRaw } from './reply'
import type { ReplyCards } from './reply-cards'

/** The maximum number of attempts to read one mail. */
export const TRIES_MAX = 3
/** A mail that is older than this is only summarised. */
const DRAFT_WITHIN_MS = 86_400_000

/** Why Claude reads no mail at all for now. */
type Obstacle = 'limit' | 'signed out'

class NoReader extends Error {
  constructor(
    readonly obstacle: Obstacle,
    message: string,
  ) {
    super(message)
  }
}

/**
 * Reads one mail at a time, so that the autopilot never runs more than one Claude program. Returns the obstacle when
 * Claude can read no mail now, since every mail would only use up its tries.
 */
export const readWaiting = async (context: MailContext, cards: ReplyCards): Promise<Obstacle | null> => {
  let obstacle: Obstacle | null = null
  for (const item of context.store.waiting('new')) {
    const { accountId, messageId } = item
    if (!context.store.account(accountId).enabled) continue
    if (!context.store.move(item, 'new', 'reading', { tries: item.tries + 1, error: null })) continue
    context.emitChanged()
    try {
      await readOne(context, cards, item)
    } catch (failure) {
      if (failure instanceof NoReader) {
        obstacle = failure.obstacle
        // Retry the mail later. But a weekly limit would hide it for days, so an older mail becomes "failed", which the
        // person sees. A lost login is reported at once, so its mails always wait.
        if (obstacle === 'signed out' || context.deps.clock.now() - item.createdAt <= SESSION_WINDOW_MS) {
          context.store.move(item, 'reading', 'new', { tries: item.tries })
          context.emitChanged()
          break
        }
      }
      const error = errText(failure)
      context.store.move(item, 'reading', 'failed', { error })
      context.log('mail.read.failed', { accountId, messageId, error })
    }
    context.emitChanged()
  }
  return obstacle
}

const readOne = async (context: MailContext, cards: ReplyCards, item: MailItem): Promise<void> => {
  const { accountId, messageId, threadId, subject } = item
  const { label, email } = context.requireAccount(accountId)
  if (item.draftBody !== null) await removeLeftDraft(context, item, item.draftBody)
  const mail = await gmail.getMessage(context.api(accountId), messageId, 'full')
  const { messages = [] } = await gmail.getThread(context.api(accountId), threadId, ['From', 'Date'])
  const answer = await context.deps.reader({
    account: { label, email },
    from: header(mail.payload, 'From'),
    subject: header(mail.payload, 'Subject'),
    date: header(mail.payload, 'Date'),
    body: (await bodyOf(mail.payload)).text,
    thread: earlierLines(messages, mail),
    tone: context.store.account(accountId).tone,
  })
  if (!answer.ok) {
    const why = `reader: ${answer.error}`
    if (answer.limited) throw new NoReader('limit', why)
    throw answer.signedOut ? new NoReader('signed out', why) : new Error(why)
  }

  const read = { summary: answer.summary, category: answer.category, error: null }
  const to = replyRecipient(mail)
  const recent = context.deps.clock.now() - item.receivedAt <= DRAFT_WITHIN_MS
  const wanted = answer.draft && to && recent && context.store.account(accountId).enabled
  if (!answer.draft || !wanted || (await isAnswered(context, { ...item, replyTo: to }))) {
    context.store.move(item, 'reading', 'read', read)
    return
  }

  const { body } = answer.draft
  const raw = replyRaw(mail, { from: email, to, subject, body })
  context.store.move(item, 'reading', 'reading', { draftBody: body }) // `removeLeftDraft` finds the draft by this text.
  const { id: draftId } = await gmail.createDraft(context.api(accountId), raw, threadId)
  const draft = { draftId, draftVersion: 1, draftHash: draftHash(body), draftBody: body, replyTo: to }
  if (!context.store.move(item, 'reading', 'drafted', { ...read, ...draft })) {
    return context.deleteDraft({ accountId, draftId })
  }
  cards.openCard(item)
  context.store.markNotified(item)
  context.log('mail.drafted', { accountId, messageId })
}

/** Whether the person answered the mail before the autopilot read it. */
const isAnswered = async (context: MailContext, item: MailItem): Promise<boolean> => {
  const answer = await answeredAfter(context, item)
  // While we send a reply to another mail of the thread, that reply would look like the person's.
  return answer !== undefined && context.store.inThread(item.accountId, item.threadId, 'sending').length === 0
}

/** Deletes the Gmail draft that an interrupted attempt to read this mail has left behind without storing its id. */
const removeLeftDraft = async (
  context: MailContext,
  { accountId, threadId }: MailItem,
  body: string,
): Promise<void> => {
  const held = (['drafted', 'sending'] as const)
    .flatMap((state) => context.store.inThread(accountId, threadId, state))
    .map(({ draftId }) => draftId)
  for (const draftId of await draftsWithText(context.api(accountId), threadId, body)) {
    if (!held.includes(draftId)) await context.deleteDraft({ accountId, draftId })
  }
}

const earlierLines = (thread: GmailMessage[], mail: GmailMessage): string[] =>
  thread
    .filter(({ id, internalDate }) => id !== mail.id && Number(internalDate) <= Number(mail.internalDate))
    .map(({ payload, snippet = '' }) => `${header(payload, 'From')} · ${header(payload, 'Date')}: ${snippet}`)
