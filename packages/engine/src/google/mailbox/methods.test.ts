/*
 * Runs the mailbox methods against a simulated Google and checks what the caller gets, what the
 * mailbox then holds and which events go out. The first four tests call them through the engine,
 * while the last builds mailboxMethods by hand so that it can decide which draft is the
 * autopilot's. Steps within a test build on each other: drafts, part ids and event counts carry
 * over from one call to the next.
 */
import { expect, test } from 'vitest'
import { engineWithGoogle, testGoogle } from '../../../testing/google-fixture'
import { MAILBOX_COPY } from '../texts'
import { mailboxMethods } from './methods'

test('pages of several accounts are merged, and one that fails leaves the others', async () => {
  const { google, engine, accountId, link } = await engineWithGoogle()
  const work = await link('회사', 'work@example.com')
  // The times fix the merged order: 5 and 3 fill this account's page of two, and 4 from the other
  // account has to land between them.
  for (const at of [1, 3, 5]) google.mailbox().addMail({ subject: `개인 ${at}`, at })
  google.mailbox('work@example.com').addMail({ subject: '회사 4', at: 4 })
  const list = async (more: object) => {
    const page = await engine.call('mailbox.list', { box: 'inbox', max: 2, ...more })
    return { ...page, items: page.items.map(({ subject }) => subject) }
  }

  const first = await list({})
  // The max of 2 holds for each account, so three items can come back. Only the first account has
  // a mail left, so next names it alone.
  expect(first).toEqual({
    items: ['개인 5', '회사 4', '개인 3'],
    failed: [],
    next: { [accountId]: expect.any(String) },
  })
  // The second account is absent from the cursor and is not read again, otherwise '회사 4' would
  // show up twice.
  expect(await list({ cursor: first.next })).toEqual({ items: ['개인 1'], failed: [], next: {} })
  // 3.5 is no integer, so the default of 30 goes to Gmail, as the recorded request shows.
  expect((await list({ accountId: work, max: 3.5 })).items).toEqual(['회사 4'])
  expect(google.traffic.received('/messages').at(-1)?.query.get('maxResults')).toBe('30')

  // A listed draft message may be gone, since Gmail replaces it with every write. It is left out then.
  google.failNext('GET', `/messages/${google.mailbox().search('')[0]?.id}`, 404)
  expect(await list({})).toMatchObject({ items: ['회사 4', '개인 3'], failed: [] })
  // A 503 does not count as a missing message. The account's whole page fails, so '개인 3' is
  // dropped too.
  google.failNext('GET', `/messages/${google.mailbox().search('')[0]?.id}`, 503)
  expect(await list({})).toEqual({
    items: ['회사 4'],
    failed: [{ accountId, label: '개인', error: 'Google 503: Service Unavailable' }],
    next: {},
  })
  await expect(list({ box: 'trash' })).rejects.toThrow(MAILBOX_COPY.badBox)
  await expect(list({ accountId: '..' })).rejects.toThrow(MAILBOX_COPY.noAccount)
})

test('a reply keeps, gains and drops files, stays in its thread, and is sent', async () => {
  const { google, engine, accountId } = await engineWithGoogle()
  const box = google.mailbox()
  const { id, threadId } = box.addMail({ from: '김민준 <minjun@example.com>', subject: '견적 문의' })
  const events: string[] = []
  engine.onEvent(({ type }) => events.push(type))
  const upload = async (name: string) => {
    // Four base64 characters without padding carry 3 bytes, which is the size announced here.
    const { id } = await engine.call('upload.begin', { name, mediaType: '', size: 3 })
    await engine.call('upload.chunk', { id, offset: 0, data: 'YWJj' })
    return id
  }
  const reply = {
    accountId,
    to: '김민준 <minjun@example.com>',
    subject: 'Re: 견적 문의',
    body: '첨부합니다\r\n감사합니다',
  }
  // The draft is created but its answer gets lost, so the caller sees a failure. Saving again must
  // not leave a second draft.
  google.cutNext('POST', '/drafts')
  await expect(engine.call('mailbox.saveDraft', { ...reply, replyTo: id })).rejects.toThrow('구글')
  const { draftId } = await engine.call('mailbox.saveDraft', {
    ...reply,
    replyTo: id,
    uploads: [await upload('견적.pdf')],
  })
  expect(box.drafts()).toHaveLength(1) // the one whose answer was lost
  // Saves the mail again without replyTo, so the checks after sending also prove that an update
  // keeps the thread. It collects the files of all drafts, which is enough while there is only
  // one.
  const filesAfter = async (more: object) => {
    await engine.call('mailbox.saveDraft', { ...reply, draftId, ...more })
    return box.drafts().flatMap(({ files }) => files)
  }
  expect(await filesAfter({ uploads: [await upload('메뉴.hwp')] })).toEqual(['견적.pdf', '메뉴.hwp'])
  // keep holds part ids, not names: '2' is the second file, so the first one goes.
  expect(await filesAfter({ keep: ['2'] })).toEqual(['메뉴.hwp'])
  expect(await filesAfter({})).toEqual(['메뉴.hwp'])

  const sent = await engine.call('mailbox.sendDraft', { accountId, draftId })
  expect(box.sent()).toMatchObject([{ threadId, to: reply.to, text: '첨부합니다\n감사합니다' }])
  expect(box.sent()[0]?.header('In-Reply-To')).toBe(`<${id}@mail.example.com>`)
  const file = (partId: string) =>
    engine.call('mailbox.attachment', { accountId, messageId: sent.id, partId })
  // Part ids follow the current message: with the first file gone, the remaining one has moved
  // from '2' to '1'.
  expect(await file('1')).toMatchObject({ name: '메뉴.hwp', data: 'YWJj' })
  await expect(file('0')).rejects.toThrow(MAILBOX_COPY.noFile)
  await expect(filesAfter({})).rejects.toThrow(MAILBOX_COPY.gone)
  // One event for the first successful save, three for the updates and one for sending. The save
  // that lost its answer and the one refused after sending add none.
  expect(events.filter((type) => type === 'mailbox.changed')).toHaveLength(5)

  // The tab may still show the sent draft.
  await expect(engine.call('mailbox.sendDraft', { accountId, draftId })).rejects.toThrow('Google 404')
  // Deleting a draft that is already gone succeeds. The failed send before it and this call each
  // report a change, which takes the count from 5 to 7.
  await engine.call('mailbox.deleteDraft', { accountId, draftId })
  expect(events.filter((type) => type === 'mailbox.changed')).toHaveLength(7)
})

test("a person's save or send does not pass over what an agent has written into the draft meanwhile", async () => {
  const { google, engine, accountId } = await engineWithGoogle()
  const box = google.mailbox()
  const draftId = box.writeDraft({ to: 'a@example.com', text: '처음 글' })
  const messageId = box.draft(draftId).id
  // The second write replaces the draft's message, so messageId now names a version that is out of
  // date.
  box.writeDraft({ draftId, to: 'a@example.com', text: '에이전트가 고친 글' })
  const save = (seen?: string) =>
    engine.call('mailbox.saveDraft', {
      accountId,
      draftId,
      messageId: seen,
      to: 'a@example.com',
      subject: '',
      body: '내 글',
    })

  expect(await save(messageId)).toEqual({ draftId, conflict: true })
  await expect(engine.call('mailbox.sendDraft', { accountId, draftId, messageId })).rejects.toThrow(
    MAILBOX_COPY.replaced,
  )
  expect(box.drafts()).toMatchObject([{ text: '에이전트가 고친 글' }])
  // Without a messageId there is nothing to compare, so the save overwrites the agent's text.
  expect(await save()).toEqual({ draftId })
  // The id is still outdated, but the draft already holds this very text, so nothing unseen would
  // be lost.
  expect(await save(messageId)).toEqual({ draftId }) // as after a save whose answer was lost
  await engine.call('mailbox.sendDraft', { accountId, draftId, messageId: box.draft(draftId).id })
  expect(box.sent()).toMatchObject([{ text: '내 글' }])
})

test('a thread leaves out the trash, and tells which drafts may be edited', async () => {
  const { google, engine, accountId } = await engineWithGoogle()
  const box = google.mailbox()
  const { threadId } = box.addMail({
    from: 'no-reply@example.com',
    headers: { 'Reply-To': '"정, 하은" <h@example.com>' },
  })
  box.trash(box.addMail({ threadId }).id)
  // This address ends with the account's own, so a comparison by part of the address would wrongly
  // make the mail the person's. The comma in the unquoted name must not split it into two
  // recipients.
  box.addMail({ threadId, from: `김, 민준 <not-${google.email}>` })
  const to =
    'a@example.com, 김, 민준 <b@example.com>, 이 <c@example.com>, "하, 은" <d@example.com>, e@example.com'
  // The second draft is one character over the 60,000 that a thread shows, and the third has
  // another sender. Either is enough to make a draft not editable.
  const drafts = [{ to }, { text: 'a'.repeat(60_001) }, { from: 'alias@example.com' }].map((mail) =>
    box.writeDraft({ threadId, ...mail }),
  )
  // toMatchObject also compares the length of a list, so the trashed mail would fail this as a
  // sixth message. In the third entry, $& stands for the matched name, which comes back in quotes.
  expect((await engine.call('mailbox.thread', { accountId, threadId })).thread.messages).toMatchObject([
    { replyRecipient: '"정, 하은" <h@example.com>', mine: false, draftId: null },
    { replyRecipient: `"김, 민준" <not-${google.email}>`, mine: false },
    { draftId: drafts[0], editable: true, mine: true, to: to.replace('김, 민준', '"$&"') },
    { draftId: drafts[1], editable: false, text: `${'a'.repeat(60_000)}\n…` },
    { draftId: drafts[2], editable: false },
  ])
})

test("the autopilot's draft is marked, and cannot be changed, sent or deleted", async () => {
  const google = await testGoogle()
  const draftId = google.mailbox().writeDraft({ to: 'a@example.com', text: '초안' })
  const methods = mailboxMethods({
    google: { list: () => [{ id: 'a', label: '개인', email: google.email }], api: () => google.api() },
    autopilotDraft: (accountId, id) => accountId === 'a' && id === draftId,
    uploads: async () => [],
    changed: () => {},
  })
  expect((await methods['mailbox.list']({ box: 'drafts' })).items).toMatchObject([
    { draftId, autopilot: true },
  ])
  // One set of params serves all three methods, since the refusal depends only on the account and
  // the draft.
  for (const name of ['mailbox.saveDraft', 'mailbox.sendDraft', 'mailbox.deleteDraft'] as const) {
    await expect(methods[name]({ accountId: 'a', draftId, to: '', subject: '', body: '' })).rejects.toThrow(
      MAILBOX_COPY.autopilot,
    )
  }
  expect(google.mailbox().drafts()).toMatchObject([{ text: '초안' }])
})
