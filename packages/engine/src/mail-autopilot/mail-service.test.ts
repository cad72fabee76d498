/*
 * Tests the autopilot from outside: mails are put into a fake mailbox, rounds are run by hand with
 * `tick`, and the checks look at item states, drafts, cards, notes and logs. Only the first test
 * runs a whole engine, with real time and its own polling. In the others the fixture's clock moves
 * when a test calls `sleep`, so pauses, daily limits and the hourly digest can be passed without
 * waiting. Reader mocks also serve as a hook to change something in the middle of a read.
 */
import { expect, test, vi } from 'vitest'
import { engineWithGoogle } from '../../testing/google-fixture'
import { DRAFT, mailFixture, plainReader } from '../../testing/mail-fixture'
import { MAIL_COPY } from './texts'

const HOUR_MS = 3_600_000
const NOTICE = { subject: '안내' }
const ownerLabels = ({ labels }: { labels: { name: string }[] }) =>
  labels.map(({ name }) => name).filter((name) => name.startsWith('pelmoria/'))

test('in the engine: a card in the assistant’s conversation, a protected draft, and a quiet end during a read', async () => {
  const mailReader = vi.fn(plainReader)
  const { engine, google, accountId } = await engineWithGoogle({ mailReader, mailPollMs: 20, checks: [] })
  const box = google.mailbox()
  await engine.start()
  await engine.call('mail.setAutopilot', { accountId, on: true })
  // Listens before the mail is added, so that a fast poll cannot raise the card unnoticed.
  const card = new Promise<string>((resolve) =>
    engine.onEvent((event) => event.type === 'approval.requested' && resolve(event.approval.id)),
  )
  box.addMail({ from: 'minjun@example.com', subject: '되나요?', at: Date.now() - 1000 })
  const id = await card
  const draftId = box.drafts()[0]?.draftId ?? ''
  // While its item is drafted or sending, the draft may leave only through its card, even when
  // asked for by its right id.
  await expect(engine.call('mailbox.sendDraft', { accountId, draftId })).rejects.toThrow(
    '자동 답장 초안이에요',
  )

  await engine.call('approval.decide', { id, decision: 'approve' })
  await expect
    .poll(async () => (await engine.call('zun.history', {})).messages, { timeout: 10_000 })
    .toMatchObject([
      { role: 'assistant', meta: { kind: 'mail' }, text: expect.stringContaining('답장을 보냈어요') },
    ])
  expect(box.sent()).toMatchObject([{ text: DRAFT }])

  // The engine stops while the reader is still working. The reader then answers as usual, but the
  // context's store and api now throw, so no draft may follow. The 50 ms give a wrong draft the
  // time to appear before the check.
  const late = new Promise((resolve) =>
    mailReader.mockImplementationOnce(async (input) => {
      await engine.stop()
      setTimeout(resolve, 50)
      return plainReader(input)
    }),
  )
  box.addMail({ from: 'minjun@example.com', subject: '이것도요?' })
  await late
  expect(box.drafts()).toEqual([])
})

test('the reader gets the mail, its thread and the tone; the reply goes where the mail asks', async () => {
  const { arrive, service, accountId, reader, cards, logs } = await mailFixture()
  await service.setAutopilot({ accountId, on: true, tone: ' 짧게\t써요 ' })
  // This mail is skipped and never reaches the reader on its own, yet its text must be in the
  // thread given with the next mail.
  const { threadId } = arrive({ from: 'No-Reply@example.com', text: '먼저 온 글', headers: { Date: '어제' } })
  arrive({ threadId, headers: { 'Reply-To': '"Kim, M" <a@example.com>, b@example.com' } })
  await service.tick()
  expect(logs).toContainEqual({ kind: 'mail.skip', accountId, why: 'no-reply' })
  expect(reader.mock.calls).toMatchObject([
    [{ body: '식빵 열 개요', thread: ['No-Reply@example.com · 어제: 먼저 온 글'], tone: '짧게 써요' }],
  ])
  // Reply-To wins over From as the recipient, with both addresses and without the display name,
  // whose comma must not split it. The card still names the real sender.
  expect(cards()[0]?.summary).toBe(
    `메일 '개인'(gildong@example.com)에서 a@example.com, b@example.com에게 답장을 보낼까요?
보낸 사람: 김민준 <minjun@example.com>\n제목: 주문 되나요?\n답장 필요 · 묻는 메일\n\n${DRAFT}`,
  )
})

test('a mail that the person answers while it is read gets no draft', async () => {
  const { arrive, box, service, reader, clock, states, cards } = await mailFixture()
  const { threadId } = arrive()
  reader.mockImplementationOnce(async (input) => {
    // One millisecond later, because answeredAfter counts only replies that are strictly newer
    // than the mail. The recipient matters too: a mail sent to somebody else would not count as an
    // answer.
    box.addMail({ threadId, labels: ['SENT'], to: 'minjun@example.com', at: clock.now() + 1 })
    return plainReader(input)
  })
  await service.tick()
  expect([states(), box.drafts(), cards()]).toEqual([['read'], [], []])
})

test('mail beyond the daily cap is not read, with one notice a day', async () => {
  const { arrive, service, accountId, states, notes, clock } = await mailFixture()
  await service.setAutopilot({ accountId, on: true, dailyCap: 1 })
  for (const _ of [1, 2, 3]) arrive()
  await service.tick()
  // The first mail uses up the cap of 1, and the other two are stored as capped, which countSince
  // leaves out.
  expect(service.status().accounts).toMatchObject([{ readToday: 1, cappedToday: 2 }])
  clock.sleep(24 * HOUR_MS)
  // Both numbers fall to 0 without a round: one counts from local midnight, the other holds only
  // for its stored day.
  expect(service.status().accounts).toMatchObject([{ readToday: 0, cappedToday: 0 }])
  for (const _ of [1, 2]) arrive()
  await service.tick()
  expect(states()).toEqual(['drafted', 'capped', 'capped', 'drafted', 'capped'])
  expect(notes).toEqual(Array(2).fill("메일 '개인': 오늘 1통을 넘어 나머지는 읽지 않았어요"))
})

test('the digest comes once an hour, with ten mails at most, and names a mail that failed three times', async () => {
  const { arrive, service, notes, reader, clock } = await mailFixture()
  // The line separator in the subject must become a space, or one mail would take up two lines of
  // the note.
  for (let n = 0; n < 12; n++) arrive({ from: 'a@example.com', subject: '안내\u2028둘' })
  await service.tick()
  const listed = Array(10).fill('· [개인] a@example.com — 안내 둘: 알리는 메일')
  // The first digest needs no wait, since the time of the last one starts at 0.
  expect(notes).toEqual([['새 메일 12통 — 참고 12', ...listed, '… 외 2통'].join('\n')])

  reader.mockClear().mockResolvedValue({ ok: false, error: 'timeout' })
  arrive({ from: 'b@example.com', ...NOTICE })
  for (const _ of [1, 2, 3, 4]) await service.tick()
  // Rounds one and two use two tries. The last try has to wait an hour after the second, so rounds
  // three and four do not call the reader, and the digest does not yet name the mail.
  expect([reader.mock.calls.length, notes.length]).toEqual([2, 1])
  expect(service.items('failed')).toMatchObject([{ error: 'reader: timeout' }])
  clock.sleep(HOUR_MS)
  // The first round makes the third try and reports the mail. The second must neither read it nor
  // report it again.
  for (const _ of [1, 2]) await service.tick()
  expect(reader).toHaveBeenCalledTimes(3)
  expect(notes.slice(1)).toEqual(['읽지 못한 메일 1통\n· [개인] b@example.com — 안내'])
})

test('a mail whose read the line broke off is read once Google can be reached again', async () => {
  const { arrive, service, states, hooks, reader } = await mailFixture()
  reader.mockImplementationOnce(async () => {
    hooks.offline = true
    return { ok: false, error: 'timeout' }
  })
  arrive()
  // Only the first round gets to the reader. In the others the poll cannot reach Google, so
  // reading is skipped and the mail keeps its remaining tries.
  for (const _ of [1, 2, 3, 4]) await service.tick()
  expect(states()).toEqual(['failed'])
  hooks.offline = false
  await service.tick()
  expect(states()).toEqual(['drafted'])
})

test('mail that comes while the AI is at its usage limit is read after it, or told of when that takes long', async () => {
  const { arrive, service, states, reader, clock, notes } = await mailFixture()
  reader.mockResolvedValue({ ok: false, error: 'rate_limit', limited: { resetsAt: null } })
  for (const _ of [1, 2]) arrive()
  // Each half hour has two rounds. The first meets the limit and stops at the first mail, the
  // second falls into the 15-minute pause. Four half hours thus make 4 reader calls, not 16, and
  // both mails stay new.
  for (const _ of [1, 2, 3, 4]) {
    await service.tick()
    await service.tick()
    clock.sleep(HOUR_MS / 2)
  }
  expect([reader.mock.calls.length, states()]).toEqual([4, ['new', 'new']])
  reader.mockImplementation(plainReader)
  await service.tick()
  expect(states()).toEqual(['drafted', 'drafted'])

  reader.mockResolvedValue({ ok: false, error: 'rate_limit', limited: { resetsAt: null } })
  for (const _ of [1, 2]) arrive(NOTICE)
  // Nine rounds, an hour apart, all at the limit. The digest names only failed mails without tries
  // left, so its single note shows that both were given up in the end.
  for (let hours = 0; hours <= 8; hours++) {
    await service.tick()
    clock.sleep(HOUR_MS)
  }
  expect(notes).toEqual([expect.stringMatching(/^읽지 못한 메일 2통/)])
})

test('mail that comes while the login of the AI is lost is read once it is back, and the person is told once', async () => {
  const { arrive, service, states, reader, clock, notes } = await mailFixture()
  reader.mockResolvedValue({ ok: false, error: 'Not logged in', signedOut: true })
  for (const _ of [1, 2]) arrive()
  // Thirteen hourly rounds, longer than the usage limit test above allows, and the mails are still
  // new: a lost login does not use them up.
  for (let hours = 0; hours <= 12; hours++) {
    await service.tick()
    clock.sleep(HOUR_MS)
  }
  expect([states(), notes]).toEqual([['new', 'new'], [MAIL_COPY.readerSignedOut]])
  reader.mockImplementation(plainReader)
  await service.tick()
  expect(states()).toEqual(['drafted', 'drafted'])
})

test('a draft whose answer was lost is replaced, and its double of another mail stays', async () => {
  const { arrive, service, google, box, cards } = await mailFixture()
  const { threadId } = arrive()
  await service.tick()
  arrive({ threadId })
  // The mailbox creates the draft but the answer is lost, so the second mail's item does not know
  // its draft. Both mails are in one thread and have the same reply text, so a cleanup that went
  // by the text alone could delete the first mail's draft.
  google.cutNext('POST', '/drafts')
  await service.tick()
  expect(box.drafts()).toHaveLength(2)
  await service.tick()
  expect([box.drafts().length, cards().length]).toEqual([2, 2])
  // Equal ids show that each item points to a draft that exists and that no stray one is left.
  expect(
    service
      .items('drafted')
      .map(({ draftId }) => draftId)
      .sort(),
  ).toEqual(
    box
      .drafts()
      .map(({ draftId }) => draftId)
      .sort(),
  )
})

test('the person is told once when an account has lost its sign-in', async () => {
  const { service, hooks, notes } = await mailFixture()
  // The loop sets the hook itself before each round. Round 1 tells the person, round 2 stays
  // silent, round 3 succeeds and clears the mark, so round 4 tells them again: two notes.
  for (hooks.signedOut of [true, true, false, true]) await service.tick()
  expect(notes).toEqual(['로그인이 풀렸어요', '로그인이 풀렸어요'])
})

test('a mail that waited for more than a day gets no draft', async () => {
  const { arrive, service, states, clock } = await mailFixture()
  arrive()
  clock.sleep(24 * HOUR_MS)
  await service.tick()
  // The mail is still read, so the digest can name it; only the draft is left out.
  expect(states()).toEqual(['read'])
})

test('when the history has expired, the mail since the switch-on is found in the inbox', async () => {
  const { arrive, service, states, clock, box, logs, accountId } = await mailFixture()
  // Came one millisecond before the switch-on, so the search of the inbox must not store it.
  arrive({ at: clock.now() - 1 })
  arrive(NOTICE)
  box.forgetHistory()
  await service.tick()
  arrive()
  await service.tick()
  expect(states()).toEqual(['read', 'drafted'])
  // A single resync, so the last mail was found through the history again, from the position that
  // the resync saved.
  expect(logs.filter((row) => JSON.stringify(row).includes('resync'))).toEqual([
    { kind: 'mail.resync', accountId, seen: 2 },
  ])
})

test('switching off during a read ends the reading and the drafting', async () => {
  const { arrive, service, accountId, states, reader, box } = await mailFixture()
  reader.mockImplementation(async (input) => {
    const [reading] = service.items('reading')
    // A mail that is being read cannot be ignored.
    if (reading) await expect(service.ignore(reading)).rejects.toThrow(MAIL_COPY.busy)
    await service.setAutopilot({ accountId, on: false })
    return plainReader(input)
  })
  arrive()
  arrive()
  await service.tick()
  // The mail in the reader's hands ends as read without a draft, and the second one is never
  // started. The PC's label is gone as well.
  expect([states().sort(), box.drafts(), ownerLabels(box)]).toEqual([['new', 'read'], [], []])
})

test.each([
  ['its label is deleted', null],
  ['another PC marks the mailbox', 'there'],
])('the autopilot gives an account up when %s', async (_, otherPc) => {
  const { box, arrive, service, states, notes } = await mailFixture()
  // The last label is the one that the fixture's switch-on has added.
  if (otherPc) box.addLabel(`pelmoria/autopilot-${otherPc}`)
  else box.labels.pop()
  arrive()
  await service.tick()
  expect(service.status().accounts).toMatchObject([{ on: false, otherPc }])
  // The waiting mail is not even stored, since the ownership is checked before new mail is taken
  // in.
  expect([states(), notes]).toEqual([[], [MAIL_COPY.labelGone('개인')]])
  expect(ownerLabels(box)).not.toContain('pelmoria/autopilot-here')
})

test('a switch-on that fails leaves no label, and one that is refused keeps the settings', async () => {
  const { service, accountId, google, box } = await mailFixture()
  await service.setAutopilot({ accountId, on: false })
  google.failNext('GET', '/profile', 500)
  await expect(service.setAutopilot({ accountId, on: true })).rejects.toThrow('Google 500')
  expect(ownerLabels(box)).toEqual([])

  box.addLabel('pelmoria/autopilot-there')
  // The switch-on is refused, but the new cap is kept, as the last check of this test shows with
  // its 7.
  await expect(service.setAutopilot({ accountId, on: true, dailyCap: 7 })).rejects.toThrow(
    MAIL_COPY.otherPc('there'),
  )
  // Too low, too high, a fraction and a string. The cap is checked even when the wish is to switch
  // off, and a refused value leaves the 7 in place.
  for (const dailyCap of [0, 501, 2.5, '3' as never]) {
    await expect(service.setAutopilot({ accountId, on: false, dailyCap })).rejects.toThrow(MAIL_COPY.badCap)
  }
  await expect(service.setAutopilot({ accountId, on: false, tone: '가'.repeat(1001) })).rejects.toThrow(
    MAIL_COPY.badTone,
  )
  expect(service.status().accounts).toMatchObject([{ on: false, dailyCap: 7, tone: '', otherPc: 'there' }])
})
