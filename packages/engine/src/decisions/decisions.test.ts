/*
 * Tests snoozing, the decision box, the pushes and the morning card on engines with a fake clock.
 * Most tests start from withCards, which stores approvals of chosen ages and then opens an engine
 * on the same data folder. They move the clock to set times, with or without sleep, and compare
 * the pushes, messages and log entries up to then.
 */
import type { Snooze } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { HOUR, january, MINUTE, openCoordination } from '../../testing/coordination-fixture'
import { FakeClock } from '../../testing/fake-clock'
import { tempFolder } from '../../testing/temp-db'
import { ApprovalStore } from '../approvals'
import { snoozeUntil } from './snooze-until'

// The limits are exact: at 18:00 the evening is no longer offered, and at 08:00 the morning means
// the next day. A week ends on the following Monday at 08:00, so it lasts seven days and an hour
// from Monday 07:00 but only nine hours from Sunday 23:00.
test.each<[Snooze, number, number | null]>([
  ['evening', january(5, 17, 59), january(5, 18)],
  ['evening', january(5, 18), null],
  ['morning', january(5, 7, 59), january(5, 8)],
  ['morning', january(5, 8), january(6, 8)],
  ['week', january(5, 7), january(12, 8)],
  ['week', january(11, 23), january(12, 8)],
])('the time of the snooze "%s", case %#', (choice, now, until) => {
  expect(snoozeUntil(choice, now)).toBe(until)
})

/** An engine that starts on Monday at 09:00 with open cards of these ages. No agent waits for them. */
const withCards = async (...cards: [place: string, hoursAgo: number][]) => {
  const dataDir = tempFolder()
  // This first engine only creates the project and the conversation. It stops before the cards are
  // stored, so the second engine finds them at its start.
  const before = await openCoordination({ dataDir })
  const projectId = await before.addProject('[가게]')
  const { key } = (await before.call('session.create', { projectId })).session
  await before.call('session.rename', { key, title: '*메뉴* 고치기' })
  await before.stop()
  const ids = cards.map(([place, hoursAgo]) => {
    // Each card has its own clock, set back by its age, so that it is stored with a creation time
    // in the past.
    const approvals = new ApprovalStore(before.db, new FakeClock(january(5, 9) - hoursAgo * HOUR))
    // The word project stands for the key of the conversation created above; other places are
    // session keys already.
    return approvals.create(place === 'project' ? key : place, 'dispatch:resend', '다시 보내기', {}).id
  })
  const nudge = vi.fn()
  const pc = await openCoordination({ dataDir, nudge })
  return {
    pc,
    ids,
    nudge,
    until: (time: number) => pc.clock.advance(time - pc.clock.now()),
    sleepUntil: (time: number) => pc.clock.sleep(time - pc.clock.now()),
    mornings: async () => (await pc.call('zun.history', {})).messages.filter(({ meta }) => meta?.decisions),
  }
}

test('the box groups by place, and refuses what it cannot do', async () => {
  // A card is old only after more than 72 hours, so the one of 73 hours is old and the one of
  // exactly 72 is not. The groups keep a fixed order, whatever the order of the cards.
  const { pc, ids, until } = await withCards(['check:1', 73], ['room:1', 72], ['zun:pc', 2], ['project', 1])
  const { groups } = await pc.call('nudge.list', {})
  expect(groups.map(({ name, items }) => [name, items[0]?.where.title, items[0]?.old])).toEqual([
    ['[가게]', '*메뉴* 고치기', false],
    ['타모', '타모', false],
    ['팀 방', '팀 방', false],
    ['그 밖의 대화', '대화', true],
  ])

  await until(january(5, 18))
  const [id = ''] = ids
  // Each call fails for another reason: the evening has begun, the choice is unknown, the id is
  // not a string, the flag is not a boolean, and no such approval exists.
  const answers = await Promise.all([
    pc.call('nudge.snooze', { id, until: 'evening' }),
    pc.call('nudge.snooze', { id, until: 'never' as Snooze }),
    pc.call('nudge.snooze', { id: {} as string, until: 'week' }),
    pc.call('nudge.dismiss', { id, on: 1 as unknown as boolean }),
    pc.call('nudge.dismiss', { id: 'none', on: true }),
  ])
  expect(answers.filter(({ ok }) => ok)).toEqual([])
  expect(await pc.call('nudge.list', {})).toMatchObject({ open: 4, snooze: ['morning', 'week'] })
  expect(pc.logged('nudge.sent')).toMatchObject([{ items: 3 }, { items: 3 }]) // never the room's
})

test('a card is pushed twice, stands in the morning card, is put off and decided, while the PC sleeps in between', async () => {
  const { pc, ids, nudge, until, sleepUntil, mornings } = await withCards(['project', 0])
  const [id = ''] = ids
  await until(january(5, 11, 30) - 1)
  expect(nudge).not.toHaveBeenCalled()
  await until(january(5, 12))
  expect(nudge).toHaveBeenCalledTimes(1)

  sleepUntil(january(5, 17))
  await until(january(5, 17, 10))
  expect(nudge).toHaveBeenCalledTimes(2)

  sleepUntil(january(6, 8, 5))
  await until(january(6, 12))
  // The second day brings no third push by noon, only a log entry for the skipped one.
  expect([nudge.mock.calls.length, pc.logged('nudge.skipped')]).toEqual([2, [{ items: 1 }]])
  expect((await mornings()).map(({ text }) => text)).toEqual([
    expect.stringContaining('지시를 다시 보낼지 정해 주세요 — 23시간째'),
  ])

  // Snoozed on the 6th at 12:00, the card is closed until the 7th at 08:00, so it counts again in
  // the check at 09:00.
  await pc.call('nudge.snooze', { id, until: 'morning' })
  expect((await pc.call('project.list', {})).decisions).toBe(0)
  sleepUntil(january(7, 8, 45)) // too late for that day's card
  await until(january(7, 9))
  expect([(await pc.call('project.list', {})).decisions, (await mornings()).length]).toEqual([1, 1])

  await pc.call('approval.decide', { id, decision: 'approve' })
  expect((await pc.call('nudge.list', {})).groups).toEqual([])
  // From the 5th at 09:00 to the 7th at 09:00 is 48 hours. The row keeps its snooze time after
  // that has passed, so snoozed is still true.
  expect(pc.logged('nudge.acted')).toMatchObject([
    { waited_ms: 48 * HOUR, nudges: 3, snoozed: true, aside: false },
  ])
})

test('a push that the PC slept through is not made up at night', async () => {
  const { nudge, until, sleepUntil } = await withCards(['project', 5])
  // The PC sleeps from 09:00, before the first push, and wakes at 22:05.
  sleepUntil(january(5, 22, 5))
  await until(january(6, 11, 29))
  expect(nudge).not.toHaveBeenCalled()
  await until(january(6, 11, 30))
  expect(nudge).toHaveBeenCalledTimes(1)
})

test('the morning card comes once, at the briefing time, and tells what waits', async () => {
  const { pc, ids, until, mornings } = await withCards(
    ['project', 100],
    ['zun:pc', 24],
    ['zun:pc', 3],
    ['project', 2],
    ['project', 0],
  )
  const [old, , snoozed = '', aside = ''] = ids
  await pc.call('nudge.snooze', { id: snoozed, until: 'week' })
  await pc.call('nudge.dismiss', { id: aside, on: true })
  // The second round moves the briefing time to later on the same day, which must not bring a
  // second card.
  for (const minute of [25, 55]) {
    await pc.call('checks.setBriefingAt', { at: `09:${minute}` })
    await until(january(5, 9, minute) + MINUTE)
  }

  const cards = await mornings()
  expect(cards).toMatchObject([
    {
      ts: january(5, 9, 25),
      meta: { kind: 'check', check: { id: '__decisions' }, decisions: { old: [old] } },
    },
  ])
  // Without the snoozed and the dismissed card, three remain: 100 hours is the fourth day count
  // and over the 72-hour limit, 24 hours is one day, and the newest is 25 minutes old. The stars
  // and brackets in the names are gone from the text.
  expect(cards[0]?.text).toBe(`**오래 기다린 것** (3일 넘게)
- 메뉴 고치기 · 지시를 다시 보낼지 정해 주세요 — 4일째

**결정함에 3개가 기다려요**
- 가게 2개
- 타모 1개

미룬 것 1개 · 안 할래 1개는 재촉에서 뺐어요

**가장 오래된 것**
- 타모 · 지시를 다시 보낼지 정해 주세요 — 1일째
- 메뉴 고치기 · 지시를 다시 보낼지 정해 주세요 — 방금

어제 처리한 것 0개

결정함에서 답하고, 오래 기다린 것은 미루거나 안 할래로 재촉에서 뺄 수 있어요.`)
})
