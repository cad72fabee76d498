/*
 * Runs checks in a test engine whose clock is moved by hand and whose AI agents are scripted, and
 * judges them by the posted messages, the check's row and the open approvals. The default check is
 * due at 09:00, so an engine started at june(1, 9) runs it during its start, while an earlier
 * start has to advance the clock to the slot. A restart returns a new app, and what happened
 * afterwards must be read from that one.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { checksEngine, HOUR, june, MINUTE } from '../../../testing/checks-engine'
import type { ScriptedAgent } from '../../../testing/scripted-agent'
import type { CheckContext, CheckDefinition } from '../check-definition'

/**
 * Has neither a prompt nor a run function; a test that wants the check to do something adds one.
 */
const daily = (more: Partial<CheckDefinition>): CheckDefinition => ({
  id: 'disk',
  title: '디스크',
  schedule: '0 9 * * *',
  ...more,
})
const posting = daily({ run: ({ post }) => post('가득 찼어요') })
/**
 * A run that returns this promise stays in progress for as long as its engine lives.
 */
const never = () => new Promise(() => {})

describe('the schedule', () => {
  test('a check runs at its slot and not before, until it is switched off', async () => {
    const { clock, call, said, row, events } = await checksEngine(june(1, 4), [posting])
    // One millisecond before 09:00.
    await clock.advance(5 * HOUR - 1)
    expect(await said()).toEqual([])
    await clock.advance(1)
    expect(await row('disk')).toMatchObject({
      scheduleText: '매일 09:00',
      running: false,
      lastRun: { at: june(1, 9), status: 'done', error: null },
      nextAt: june(2, 9),
    })
    expect(events.find(({ type }) => type === 'check.posted')).toMatchObject({
      checkId: 'disk',
      message: { role: 'assistant', meta: { kind: 'check', check: { id: 'disk', title: '디스크' } } },
    })

    // Only the boolean true switches a check on, so the string 'true' switches it off.
    const { checks } = await call('checks.toggle', { id: 'disk', enabled: 'true' as never })
    expect(checks).toMatchObject([{ enabled: false, nextAt: null }])
    await clock.advance(24 * HOUR)
    expect(await said()).toHaveLength(1)
    // Being switched off stops the schedule, not a start by hand.
    await call('checks.runNow', { id: 'disk' })
    expect(await said()).toHaveLength(2)
  })

  test('a PC that wakes shortly before the slot runs the check in time', async () => {
    const { clock, said } = await checksEngine(june(1, 22), [posting])
    // From 22:00 to 08:55, which leaves five minutes until the slot.
    clock.sleep(11 * HOUR - 5 * MINUTE)
    await clock.advance(5 * MINUTE - 1)
    expect(await said()).toHaveLength(0)
    await clock.advance(1)
    expect(await said()).toHaveLength(1)
  })

  // The last column counts the posts one minute and then two more hours after waking. In Berlin it
  // is 08:00 on arrival, so 09:00 is still ahead. In Seoul it is 15:00, so the slot passed during
  // the sleep and is made up for at once.
  test.each([
    ['Asia/Seoul', 'Europe/Berlin', 8, [0, 1]],
    ['Europe/Berlin', 'Asia/Seoul', 15, [1, 1]],
  ])('a PC that sleeps from %s to %s keeps the local time there', async (from, to, arrival, runs) => {
    onTestFinished(() => void vi.unstubAllEnvs())
    vi.stubEnv('TZ', from)
    const { clock, said } = await checksEngine(june(1, 20), [posting])
    vi.stubEnv('TZ', to)
    // The arrival hour is meant in the new zone, so it must be computed after TZ has changed.
    clock.sleep(june(2, arrival) - clock.now())
    const counts: number[] = []
    for (const wait of [MINUTE, 2 * HOUR]) {
      await clock.advance(wait)
      counts.push((await said()).length)
    }
    expect(counts).toEqual(runs)
  })

  test('a slot that a time zone ahead has skipped runs late, and one that ran in the old zone does not again', async () => {
    onTestFinished(() => void vi.unstubAllEnvs())
    vi.stubEnv('TZ', 'Europe/Berlin')
    const run = vi.fn()
    const early = daily({ id: 'early', schedule: '0 8 * * *', run })
    const { clock, said } = await checksEngine(june(1, 7), [posting, early])
    // It is now 08:30 in Berlin: the 08:00 check has run, the 09:00 one has not. In Seoul it is
    // already 15:30, past both slots.
    await clock.advance(1.5 * HOUR)
    vi.stubEnv('TZ', 'Asia/Seoul')
    await clock.advance(HOUR)
    expect([(await said()).length, run.mock.calls.length]).toEqual([1, 1])
  })

  // Set back five minutes, the clock reaches 09:00 a second time; set forward nine hours, it lands
  // long after the slot. Neither may start the same slot again.
  test.each([-5 * MINUTE, 9 * HOUR])('a slot runs once when the clock is set by %i ms', async (ms) => {
    const { clock, said } = await checksEngine(june(1, 8), [posting])
    await clock.advance(HOUR)
    clock.sleep(ms)
    await clock.advance(HOUR)
    expect(await said()).toHaveLength(1)
    await clock.advance(24 * HOUR)
    expect(await said()).toHaveLength(2)
  })

  test('a start catches up a slot of the last six hours, once', async () => {
    // At 16:00 the slot is seven hours old, too late to catch up.
    let app = await checksEngine(june(1, 16), [posting])
    expect(await app.said()).toHaveLength(0)
    app = await app.restart(june(2, 10))
    expect(await app.said()).toHaveLength(1)
    // The slot was already made up for at 10:00.
    app = await app.restart(june(2, 11))
    expect(await app.said()).toHaveLength(1)
    // A start exactly at the slot still runs it, and the next one is a day later.
    app = await app.restart(june(3, 9))
    expect([(await app.said()).length, (await app.row('disk'))?.nextAt]).toEqual([2, june(4, 9)])
    // The clock was wrong and is now corrected.
    app = await app.restart(june(2, 12))
    // The 09:00 slot of 2 June already had its run at 10:00 that day, so going back in time adds
    // nothing.
    expect(await app.said()).toHaveLength(2)
  })

  // At the restart the 09:00 slot is only two hours old, but the check was off until 10:00.
  test('a slot from before the check was switched on is not caught up', async () => {
    const app = await checksEngine(june(1, 8), [posting])
    await app.call('checks.toggle', { id: 'disk', enabled: false })
    await app.clock.advance(2 * HOUR)
    await app.call('checks.toggle', { id: 'disk', enabled: true })
    expect(await (await app.restart(june(1, 11))).said()).toEqual([])
  })

  test('a run that hangs has later starts skipped, and a restart ends it', async () => {
    const run = vi.fn(never)
    const app = await checksEngine(june(1, 9), [daily({ run })])
    expect(app.engine.workingAlone()).toBe(true)
    // The next slot finds the first run still going, so it is recorded as skipped and not queued.
    await app.clock.advance(24 * HOUR)
    expect(await app.row('disk')).toMatchObject({
      running: true,
      lastRun: { status: 'skipped' },
      nextAt: june(3, 9),
    })
    expect(run).toHaveBeenCalledOnce()

    // The first restart frees the check, which starts and hangs again for the 3 June slot. The
    // second finds that slot already used, so it only marks the run as interrupted.
    const again = await (await app.restart(june(3, 9))).restart(june(3, 10))
    expect(await again.row('disk')).toMatchObject({ lastRun: { status: 'interrupted', error: 'restart' } })
    expect([run.mock.calls.length, again.engine.workingAlone()]).toEqual([2, false])
  })

  test("an app's check exists only while the app is installed", async () => {
    const { call, clock, said, row } = await checksEngine(june(1, 9), [{ ...posting, app: 'tax' }])
    // The check is known but its app is missing, so this does nothing instead of throwing.
    await call('checks.runNow', { id: 'disk' })
    await clock.advance(24 * HOUR)
    expect([await row('disk'), await said()]).toEqual([undefined, []])
    await call('apps.install', { id: 'tax' })
    await clock.advance(24 * HOUR)
    expect(await said()).toHaveLength(1)
  })

  test('unknown checks and times are refused', async () => {
    const { call } = await checksEngine(june(1, 4))
    await expect(call('checks.runNow', { id: 'x' })).rejects.toThrow('그런 체크가 없어요')
    await expect(call('checks.toggle', { id: 'x', enabled: true })).rejects.toThrow('그런 체크가 없어요')
    // The hour needs two digits.
    await expect(call('checks.setBriefingAt', { at: '8:00' })).rejects.toThrow('시각은 HH:mm으로 적어 주세요')
  })
})

// The failure becomes a card only if the run has posted nothing; otherwise the error shows just in
// the last run.
test.each([
  [[], ['디스크을(를) 하지 못했어요 — 고장']],
  [['하나'], ['하나']],
])('a check that fails after posting %o leaves %o', async (cards, left) => {
  const run = ({ post }: CheckContext) => {
    cards.forEach(post)
    throw new Error('고장')
  }
  const { said, row } = await checksEngine(june(1, 9), [daily({ run })])
  expect([await said(), (await row('disk'))?.lastRun]).toMatchObject([
    left,
    { status: 'failed', error: '고장' },
  ])
})

test('a check remembers its last 100 keys across a restart', async () => {
  const known: boolean[][] = []
  const run = ({ remember, remembered }: CheckContext) => {
    known.push(['0', '1', '2'].map(remembered))
    // Remembering 0 again makes it the newest key, so adding 100 as the 101st pushes out 1
    // instead. The second run therefore knows 0 and 2 but not 1.
    for (const key of [...Array(100).keys(), 0, 100]) remember(String(key))
  }
  await (await checksEngine(june(1, 9), [daily({ run })])).restart(june(2, 9))
  expect(known).toEqual([
    [false, false, false],
    [true, false, true],
  ])
})

describe('asking the AI', () => {
  const asking = async () => {
    const app = await checksEngine(june(1, 9), [daily({ prompt: '살펴봐' })])
    // The question is sent while the engine is already running, so wait until the agent has
    // received it.
    await vi.waitFor(() => expect(app.agents[0]?.sent[0]?.text).toContain('살펴봐'))
    return { ...app, agent: app.agents[0] as ScriptedAgent }
  }

  // An empty answer counts as a failure even though its turn ended normally.
  test.each<[string, (agent: ScriptedAgent) => void, string, RegExp]>([
    ['an answer', (agent) => agent.answer('괜찮아요'), 'done', /^괜찮아요$/],
    [
      'a failed turn',
      (agent) => agent.answer('API Error: 500', { ok: false }),
      'failed',
      /하지 못했어요 — .+/,
    ],
    ['silence', (agent) => agent.answer(''), 'failed', /하지 못했어요 — .+/],
  ])('%s ends the run and its conversation', async (_, end, status, card) => {
    const { agent, said, row } = await asking()
    end(agent)
    await vi.waitFor(async () => expect(await said()).toEqual([expect.stringMatching(card)]))
    expect([(await row('disk'))?.lastRun?.status, agent.closed]).toEqual([status, true])
  })

  test('it gives up after 30 minutes', async () => {
    const { agent, clock, said } = await asking()
    await clock.advance(30 * MINUTE)
    expect([await said(), agent.closed]).toEqual([
      ['디스크을(를) 하지 못했어요 — 30분 안에 끝나지 않았어요'],
      true,
    ])
  })

  // The agent and the clock belong to the stopped engine, the messages and the row to the new one.
  // At 10:00 the slot counts as used, so the question is not asked again.
  test('a stop ends the agent and the timers, and posts nothing', async () => {
    const { agent, clock, restart } = await asking()
    const { said, row } = await restart(june(1, 10))
    expect([agent.closed, clock.waiting, await said()]).toEqual([true, 0, []])
    expect((await row('disk'))?.lastRun?.status).toBe('interrupted')
  })
})

// The proposal belongs to the check and not to the chat session, so interrupting that session
// leaves it open.
test('a proposal outlives the stop button, and gives the check what the person made of it', async () => {
  const run = async ({ propose, post }: CheckContext) =>
    post(JSON.stringify(await propose({ summary: '지울까요?', input: { all: true } })))
  const { call, said, restart, clock } = await checksEngine(june(1, 9), [daily({ run })])
  await call('zun.send', { text: '안녕' })
  await call('session.interrupt', { key: 'zun:pc' })
  const { approvals } = await call('zun.history', {})
  expect(approvals).toMatchObject([{ tool: 'check:disk', summary: '지울까요?' }])
  await call('approval.decide', {
    id: approvals[0]?.id ?? '',
    decision: 'edit',
    updatedInput: { all: false },
  })
  // Lets the waiting run continue with the decision and post it.
  await clock.advance(0)
  expect(await said()).toContain('{"approved":true,"declined":false,"input":{"all":false}}')

  // Opens a second proposal. No run is left to receive its answer after a restart, so the new
  // engine closes it.
  await call('checks.runNow', { id: 'disk' })
  expect((await (await restart(june(1, 10))).call('zun.history', {})).approvals).toEqual([])
})

describe('the morning briefing', () => {
  const held = daily({
    schedule: '0 7 * * *',
    briefing: true,
    run: ({ post }) => ['하나', '둘'].forEach(post),
  })
  // Each card gets its own heading, even when both come from the same check.
  const BRIEFING = '### 디스크\n\n하나\n\n### 디스크\n\n둘'

  test('it brings the held cards at its time, once', async () => {
    const { call, clock, said } = await checksEngine(june(1, 6), [held])
    await call('checks.setBriefingAt', { at: '08:30' })
    // At 08:00 the 07:00 run is over, but its cards are held until 08:30.
    await clock.advance(2 * HOUR)
    expect(await said()).toEqual([])
    // Cards already held are still delivered after the check is switched off. The 25 hours also
    // pass the next day's 08:30, which has nothing to bring and must stay silent.
    await call('checks.toggle', { id: 'disk', enabled: false })
    await clock.advance(25 * HOUR)
    const { messages } = await call('zun.history', {})
    expect(messages).toMatchObject([{ text: BRIEFING, ts: june(1, 8, 30), meta: { kind: 'briefing' } }])
  })

  test('a late start delivers it after the runs that it caught up', async () => {
    // The await makes the cards arrive a little after the start, so a briefing that did not wait
    // for the run would miss them.
    const run = async (context: CheckContext) => held.run?.(await Promise.resolve(context))
    const app = await checksEngine(june(1, 10), [{ ...held, run }])
    expect(await app.said()).toEqual([BRIEFING])
    // These cards come after today's briefing, so they stay held, and a restart on the same day
    // must not deliver a second one.
    await app.call('checks.runNow', { id: 'disk' })
    await app.clock.advance(0)
    expect(await (await app.restart(june(1, 11))).said()).toEqual([BRIEFING])
  })
})
