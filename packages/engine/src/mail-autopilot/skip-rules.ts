/*
 * Decides from labels and headers alone whether a mail can go unanswered. The checks run in a
 * fixed order and the first that applies gives the reason, so a list mail under a category tab is
 * reported as 'category'. The header names requested for a fetch without the body include those
 * the checks read.
 */
import { addressOf, type GmailMessage, hasLabel, header } from '../google'

/** The headers that are requested when a mail is fetched without its body. */
export const MAIL_META_HEADERS = [
  'From',
  'Reply-To',
  'To',
  'Subject',
  'Date',
  'Message-ID',
  'References',
  'List-Unsubscribe',
  'List-Id',
  'Auto-Submitted',
  'Precedence',
]

const OUTSIDE_INBOX = ['SENT', 'DRAFT', 'SPAM', 'TRASH']
const TABS = ['CATEGORY_PROMOTIONS', 'CATEGORY_SOCIAL', 'CATEGORY_FORUMS', 'CATEGORY_UPDATES']
/**
 * Tested on the lowercased part before the @. The word must end at a separator or an edge:
 * 'alerts.no-reply' matches, 'noreplyer' does not.
 */
const NO_REPLY = /(?:^|[._+-])(?:no|do[-_]?not)[-_]?reply(?:$|[._+-])|^mailer-daemon$/

export const inInbox = (message: GmailMessage): boolean =>
  hasLabel(message, 'INBOX') && !OUTSIDE_INBOX.some((label) => hasLabel(message, label))

/** Why a mail needs no answer from a person; null when it may need one. */
export const skipReason = (message: GmailMessage, ownAddresses: readonly string[]) => {
  const value = (name: string) => header(message.payload, name).trim().toLowerCase()
  if (!inInbox(message)) return 'not-inbox'
  if (TABS.some((label) => hasLabel(message, label))) return 'category'
  if (value('List-Unsubscribe') || value('List-Id')) return 'list'
  // An explicit 'no' counts like a missing header.
  if (!['', 'no'].includes(value('Auto-Submitted'))) return 'auto'
  if (['bulk', 'list', 'junk'].includes(value('Precedence'))) return 'auto'
  const sender = addressOf(value('From'))
  if (!sender) return 'no-sender'
  if (ownAddresses.some((address) => address.toLowerCase() === sender)) return 'own'
  return NO_REPLY.test(sender.slice(0, sender.lastIndexOf('@'))) ? 'no-reply' : null
}
