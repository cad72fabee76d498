/*
 * Builds made-up mail records and the answers to the mailbox calls, then opens the mail tab on
 * them. List items and thread messages spread the same base mail, so by default they agree on
 * sender, subject and date. Overrides are spread last and win over both the base and the defaults.
 */
import type { MailboxItem, MailThreadMessage } from '@pelmoria/contract'
import type { Answers, ApplicationPage } from './application-page'

export const MAIL_ACCOUNTS = [
  { id: 'shop', label: '가게', email: 'shop@bakery.example' },
  { id: 'home', label: '개인', email: 'gildong@home.example' },
]

const MAIL = {
  id: 'm1',
  draftId: null,
  from: '박서준 <seojun@wheat.example>',
  to: 'shop@bakery.example',
  subject: '밀가루 단가 안내',
  date: 1_700_000_000_000,
  autopilot: false,
}

export const mailItem = (more: Partial<MailboxItem>): MailboxItem => ({
  ...MAIL,
  accountId: 'shop',
  accountLabel: '가게',
  threadId: 't',
  snippet: '다음 달부터 강력분 단가를 포대당 1,500원 조정하게 되었습니다.',
  unread: false,
  ...more,
})

export const mailMessage = (more: Partial<MailThreadMessage>): MailThreadMessage => ({
  ...MAIL,
  cc: '',
  bcc: '',
  replyRecipient: 'seojun@wheat.example',
  text: '안녕하세요.\n단가표를 첨부드립니다.',
  attachments: [{ partId: '1', name: '단가표.csv', size: 2048, mimeType: 'text/csv' }],
  draft: false,
  editable: false,
  mine: false,
  ...more,
})

/**
 * One id serves as message id and draft id. `more` comes last, which is how the "auto" draft drops
 * the attachment that `mailMessage` adds.
 */
export const draftMessage = (id: string, more: Partial<MailThreadMessage>) =>
  mailMessage({ id, draftId: id, draft: true, mine: true, to: MAIL.from, ...more })

/**
 * The list mixes success and failure: two mails of the shop account beside an error for the home
 * account. The thread answer copies the request's fields first, so it carries the ids that the
 * page asked for.
 */
export const MAIL_ANSWERS: Answers = {
  'mailbox.accounts': () => ({ accounts: MAIL_ACCOUNTS }),
  'mailbox.list': () => ({
    items: [mailItem({ unread: true }), mailItem({ id: 'm2', subject: '', autopilot: true })],
    failed: [{ accountId: 'home', label: '개인', error: 'Google 503: Service Unavailable' }],
    next: {},
  }),
  'mailbox.thread': (thread) => ({
    thread: {
      ...thread,
      subject: MAIL.subject,
      messages: [
        mailMessage({}),
        draftMessage('theirs', { cc: 'tax@tax.example' }),
        draftMessage('mine', { editable: true }),
        draftMessage('auto', { autopilot: true, attachments: [] }),
      ],
    },
  }),
}

/**
 * Opens the mail tab of a person with two accounts. Its thread has three drafts: one that cannot be edited, one that
 * can, and one by the autopilot.
 */
export const openMailTab = async (app: ApplicationPage) => {
  const page = await app.openConversation(MAIL_ANSWERS)
  await page.getByRole('tab', { name: '메일' }).click()
  return page
}
