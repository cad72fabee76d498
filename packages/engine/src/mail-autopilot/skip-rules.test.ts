/*
 * Pins down which mails are passed over and under which reason, with a row for a rule or a near
 * miss of one, and how the subject of a reply is built.
 */
import { expect, test } from 'vitest'
import { replySubject } from './reply'
import { skipReason } from './skip-rules'

test.each<[headers: Record<string, string>, labels: string[], reason: string | null]>([
  [{}, ['INBOX'], null],
  [{}, ['UNREAD'], 'not-inbox'],
  [{}, ['INBOX', 'SENT'], 'not-inbox'],
  [{ 'List-Id': 'x' }, ['INBOX', 'CATEGORY_UPDATES'], 'category'],
  [{ 'list-unsubscribe': '<x>' }, ['INBOX'], 'list'],
  [{ 'Auto-Submitted': 'auto-replied' }, ['INBOX'], 'auto'],
  [{ 'Auto-Submitted': ' No' }, ['INBOX'], null],
  [{ Precedence: 'Bulk ' }, ['INBOX'], 'auto'],
  [{ From: '김민준' }, ['INBOX'], 'no-sender'],
  [{ From: '나 <ME@example.com>' }, ['INBOX'], 'own'],
  [{ From: 'alerts.no-reply@example.com' }, ['INBOX'], 'no-reply'],
  [{ From: 'news+do-not_reply@example.com' }, ['INBOX'], 'no-reply'],
  [{ From: 'MAILER-DAEMON@example.com' }, ['INBOX'], 'no-reply'],
  [{ From: 'noreplyer@no-reply.example.com' }, ['INBOX'], null],
])('a mail with %j in %j is skipped as %s', (given, labelIds, reason) => {
  // A row's own From replaces the default sender because it is spread last. Rows without one
  // therefore get past the sender checks and test just their own rule.
  const headers = Object.entries({ From: 'kim@example.com', ...given }).map(([name, value]) => ({
    name,
    value,
  }))
  // Both this address and the sender in the 'own' row contain capitals, so that row passes only if
  // case is ignored.
  expect(skipReason({ id: 'm', threadId: 't', labelIds, payload: { headers } }, ['Me@example.com'])).toBe(
    reason,
  )
})

test.each([
  [' RE : 견적 ', 'RE : 견적'],
  [' Report ', 'Re: Report'],
])('the reply to "%s" is called "%s"', (subject, reply) => expect(replySubject(subject)).toBe(reply))
