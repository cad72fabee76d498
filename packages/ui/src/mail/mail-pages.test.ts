import type { MailboxItem, MailboxPage } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { refreshedMail, shownMail, withMore } from './mail-pages'

/** "a9" is a mail of the account "a" from the time 9; "a9:d" is also the draft "d". */
const page = (mails: string, next: MailboxPage['next'] = {}, failed: string[] = []): MailboxPage => ({
  items: mails.split(' ').map((mail) => {
    const [id = '', draftId = null] = mail.split(':')
    return { id, draftId, accountId: id[0], date: Number(id.slice(1)) } as MailboxItem
  }),
  failed: failed.map((accountId) => ({ accountId, label: accountId, error: 'no' })),
  next,
})

test('the list ends where the first account has more to load', () => {
  const first = page('a9 b8 a7 b2', { a: 'a-2', b: 'b-2' }, ['c'])
  expect(shownMail(first)).toEqual(page('a9 b8 a7').items)
  const both = withMore(first, page('a7 a1', {}, ['b']))
  expect(both).toEqual(page('a9 b8 a7 b2 a1', {}, ['c', 'b']))
  expect(shownMail(both)).toEqual(both.items)
})

test.each([
  [
    'keeps deeper pages with their cursor',
    page('a8 a7 a5', { a: 'deep' }),
    page('a9 a8', { a: '2' }),
    page('a9 a8 a7 a5', { a: 'deep' }),
  ],
  ['has no cursor when all was loaded', page('a8 a7'), page('a9 a8', { a: '2' }), page('a9 a8 a7')],
  ['drops the old form of a draft', page('a8 a5:d a4'), page('a9:d a8', { a: '2' }), page('a9:d a8 a4')],
  ['keeps nothing of an account that came whole or not at all', page('a8 b7 a5:d'), page('a8'), page('a8')],
])('a refresh %s', (_, old, fresh, expected) => expect(refreshedMail(old, fresh)).toEqual(expected))
