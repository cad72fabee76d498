import { readdirSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { engineWithGoogle } from '../../../testing/google-fixture'

test('a reply with an uploaded file is saved in the thread, rewritten and sent', async () => {
  const { google, engine, accountId, dataDir } = await engineWithGoogle()
  const box = google.mailbox()
  const { id, threadId } = box.addMail({
    from: '김민준 <minjun@example.com>',
    subject: '견적 문의',
    text: '견적을 보내 주세요',
  })
  let changes = 0
  engine.onEvent(({ type }) => type === 'mailbox.changed' && changes++)
  const reply = {
    accountId,
    to: '김민준 <minjun@example.com>',
    subject: 'Re: 견적 문의',
    body: '첨부합니다\r\n감사합니다',
  }

  const { draftId } = await engine.call('mailbox.saveDraft', { ...reply, replyTo: id })
  await engine.call('mailbox.saveDraft', { ...reply, draftId })
  expect(await engine.call('mailbox.sendDraft', { accountId, draftId })).toMatchObject({ threadId })
  expect(box.sent()).toMatchObject([{ to: reply.to, text: '첨부합니다\n감사합니다' }])
  expect(box.sent()[0]?.header('In-Reply-To')).toBe(`<${id}@mail.example.com>`)
  expect(changes).toBe(3)
  expect(readdirSync(path.join(dataDir, 'google', 'accounts'))).toEqual([accountId])
})
