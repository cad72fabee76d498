/*
 * Follows a drafted reply from its card to its end: sent, rewritten, ignored, or overtaken by what
 * the person did in Gmail. The tests act through card decisions or service calls, disturb the
 * mailbox, the database or single Google requests in between, and then compare sent mails, item
 * states, open cards and notices. Through them runs one rule: only the text on the approved card
 * goes out, and at most once.
 */
import { expect, test } from 'vitest'
import { DRAFT, mailFixture } from '../../testing/mail-fixture'
import { MAIL_COPY } from './texts'

/**
 * One tick reads the mail and drafts the reply, so tests start with one item in state 'drafted'
 * and its open card.
 */
const drafted = async () => {
  const mail = await mailFixture()
  const ref = mail.arrive()
  await mail.service.tick()
  return Object.assign(mail, { ref, draftId: mail.box.drafts()[0]?.draftId ?? '' })
}
const ABOUT = "메일 '개인' · 주문 되나요?: "

test('what goes out is the text of the card, whatever became of the draft in Gmail', async () => {
  const { box, draftId, ref, decide, notes, emit } = await drafted()
  // Both recipient and text differ now. The sender writes the approved reply back into the draft
  // before sending it.
  box.writeDraft({ draftId, threadId: ref.threadId, to: 'other@example.com', text: '다른 글' })
  await decide('approve')
  expect(box.sent()).toMatchObject([{ to: 'minjun@example.com', subject: 'Re: 주문 되나요?', text: DRAFT }])
  expect(box.sent()[0]?.header('In-Reply-To')).toBe(`<${ref.messageId}@mail.example.com>`)
  expect(notes).toEqual(["메일 '개인' · minjun@example.com에게 답장을 보냈어요"])
  expect(emit).toHaveBeenCalledWith({ type: 'mailbox.changed' }) // or the mail tab would still show a draft
})

test('a card that is approved while its draft is rewritten sends nothing', async () => {
  const { service, ref, decide, cards, box, notes } = await drafted()
  // Not awaited on purpose: the rewrite is first in the item's queue. When the approval gets its
  // turn, the draft has version 2 but the card shows version 1, so it is refused.
  const rewriting = service.updateDraft({ ...ref, body: '가\r\n나\r다', version: 1 })
  await decide('approve')
  expect(await rewriting).toMatchObject({ state: 'drafted', draftVersion: 2 })
  expect([box.sent(), notes]).toEqual([
    [],
    [`${ABOUT}그 사이 초안이 바뀌어 보내지 않았어요 · 새 카드에서 다시 눌러 주세요`],
  ])
  expect(cards()).toMatchObject([{ input: { body: '가\n나\n다', draftVersion: 2 } }])
})

test('a stored text that differs from the approved one is not sent', async () => {
  const { life, decide, box, cards } = await drafted()
  // Changes the text but not its hash or version. The card still matches the row, and only hashing
  // the text again reveals the difference.
  life.db.prepare(`UPDATE mail_item SET draft_body = '다른 글'`).run()
  await decide('approve')
  expect([box.sent(), cards().length]).toEqual([[], 1])
})

test('a reply that the person sent in Gmail takes the place of the draft', async () => {
  const { box, ref, decide, states, notes } = await drafted()
  // The display name and the capital letter must not keep this from counting as an answer to the
  // same person.
  box.addMail({ threadId: ref.threadId, labels: ['SENT'], to: 'Kim <Minjun@example.com>' })
  await decide('approve')
  expect([box.sent(), box.drafts(), states()]).toEqual([[], [], ['answered-elsewhere']])
  expect(notes).toEqual([`${ABOUT}Gmail에서 이미 답장해서 보내지 않았어요 · 초안은 지웠어요`])
})

test('a mail that the person only forwarded is still answered', async () => {
  const { box, ref, decide, states } = await drafted()
  // Same thread, but not addressed to the sender of the mail, so it is no answer.
  box.addMail({ threadId: ref.threadId, labels: ['SENT'], to: 'colleague@example.com' })
  await decide('approve')
  expect([box.sent().length, states()]).toEqual([1, ['sent']])
})

test.each(['at once', 'while the first is unsettled'])(
  'two replies of one thread, approved %s, both go out',
  async (how) => {
    const { arrive, ref, service, cards, decide, box, states, google } = await drafted()
    arrive({ threadId: ref.threadId })
    await service.tick()
    if (how === 'at once') await Promise.all(cards().map(({ id }) => decide('approve', id)))
    else {
      // The send goes through but its result is lost, and the check that follows fails as well.
      // The first reply therefore stays 'sending'.
      google.cutNext('POST', '/drafts/send')
      google.failNext('GET', `/drafts/${box.drafts()[0]?.draftId}`, 503)
      await decide('approve')
      expect(states()).toEqual(['sending', 'drafted'])
      // Before sending, this approval settles the first reply. Otherwise that reply would look
      // like the person's own answer and stop the second one.
      await decide('approve')
    }
    expect([box.sent().length, states()]).toEqual([2, ['sent', 'sent']])
  },
)

test.each([
  ['Google 500: ', false],
  [MAIL_COPY.restarted, true],
])('a send that did not happen comes back with its own reason: %s', async (why, killed) => {
  const mail = await drafted()
  let requests = 0
  // The kill comes before a reason is stored. The item's error stays null, which is later reported
  // as a restart.
  mail.hooks.step = (kind) => kind === 'request' && ++requests === 3 && killed && mail.kill()
  mail.google.failNext('POST', '/drafts/send', 500)
  // Makes the check right after the failed send fail too, so the item waits as 'sending' until the
  // next tick.
  if (!killed) mail.google.failNext('GET', `/drafts/${mail.draftId}`, 503)
  await mail.decide('approve')
  // No notice goes out while the result is unknown.
  expect([mail.states(), mail.notes]).toEqual([['sending'], []])

  await (killed ? mail.restart() : mail.service.tick())
  expect(mail.notes).toEqual([expect.stringContaining(`답장을 보내지 못했어요 (${why}`)])
  expect([mail.states(), mail.cards().length]).toEqual([['drafted'], 1])
})

test('a card of the last run counts as soon as the window is open', async () => {
  const { hooks, cards, restart, settled, states, box } = await drafted()
  const [card] = cards()
  // Decides before `restore` has run. This works because the cards are already watched when
  // `ReplyCards` is constructed.
  hooks.opened = (approvals) => void approvals.decide(card?.id ?? '', 'approve')
  await restart()
  await settled()
  expect([box.sent().length, states(), cards()]).toEqual([1, ['sent'], []])
})

test('a draft that was deleted in Gmail is not sent', async () => {
  const { box, draftId, decide, states, notes, cards } = await drafted()
  // With neither a draft nor an answer in the thread, recovery concludes that the draft was
  // deleted and ignores the mail.
  box.deleteDraft(draftId)
  await decide('approve')
  expect([box.sent(), cards(), states()]).toEqual([[], [], ['ignored']])
  expect(notes).toEqual([`${ABOUT}Gmail에서 초안이 지워져 보내지 않았어요`])
})

test.each(['decline', 'ignore'])('"%s" closes the card and deletes the draft', async (how) => {
  const { service, ref, decide, box, cards, states } = await drafted()
  await (how === 'decline' ? decide('decline') : service.ignore(ref))
  expect([box.drafts(), cards(), states()]).toEqual([[], [], ['ignored']])
  await expect(service.ignore(ref)).rejects.toThrow(MAIL_COPY.done)
  await expect(service.updateDraft({ ...ref, body: '', version: 1 })).rejects.toThrow(MAIL_COPY.notDrafted)
})

test('a draft keeps a card when its card is interrupted, badly edited, or emptied', async () => {
  const { life, settled, cards, decide, notes, service, ref } = await drafted()
  // A card closed without a decision is replaced by a new one, because the draft still needs an
  // answer.
  life.approvals.closePending('zun', 'interrupted')
  await settled()
  // One character over the limit. The edit has used up its card, so a new one opens with the
  // unchanged version 1.
  await decide('edit', undefined, { body: '가'.repeat(10_001) })
  expect(notes).toEqual(["메일 '개인' · 초안을 고치지 못했어요 (답장은 10000자까지예요)"])
  expect(cards()).toMatchObject([{ input: { body: DRAFT, draftVersion: 1 } }])

  // Empty text is allowed. The edited recipient has no effect, since the new card is built from
  // the stored item.
  await decide('edit', undefined, { body: '', show: { to: 'other@example.com' } })
  expect(cards()).toMatchObject([
    { input: { body: '', draftVersion: 2, show: { to: 'minjun@example.com' } } },
  ])
  // The edit above raised the version to 2, so an update based on version 1 is refused.
  await expect(service.updateDraft({ ...ref, body: '가', version: 1 })).rejects.toThrow(MAIL_COPY.stale)
  await expect(service.updateDraft({ ...ref, messageId: 'none', body: '', version: 2 })).rejects.toThrow(
    MAIL_COPY.noItem,
  )
})
