/*
 * Drives the engine with a fake clock and scripted agents to check when automations and project
 * jobs reach the assistant. A test saves automations, moves the clock or appends lines to a
 * project's job log, and then reads the messages, cards and rows that result. An agent stays busy
 * until the test answers for it, which is how the tests create waiting work. Restarts on the same
 * data show what is stored and what is caught up.
 */
import { appendFileSync } from 'node:fs'
import path from 'node:path'
import type { AutomationFields } from '@pelmoria/contract'
import { describe, expect, test, vi } from 'vitest'
import { checksEngine, declare, HOUR, june, MINUTE } from '../../testing/checks-engine'
import { tempFolder } from '../../testing/temp-db'
import { openDb } from '../core'

const TIMED = { title: '백업', schedule: '0 9 * * *', prompt: '정리해 줘' }
const FOLLOWER = { title: '공지', after: 'release', prompt: '공지를 써 줘' }

type App = Awaited<ReturnType<typeof checksEngine>>

/**
 * Finds the id by title, so the automations of one test need different titles. The result is empty
 * if no row has the title.
 */
const save = async ({ call }: App, fields: AutomationFields) =>
  (await call('automations.save', fields)).checks.find(({ title }) => title === fields.title)?.id ?? ''

const sent = async ({ said }: App) => (await said()).filter((text) => text.startsWith('⏰'))

/** Waits for this number of cards. */
const cards = ({ events }: App, count: number) =>
  vi.waitFor(() => expect(events.filter(({ type }) => type === 'approval.requested')).toHaveLength(count))

/** Ends the assistant's turn. */
const answer = async ({ agents, call }: App) => {
  await vi.waitFor(() => expect(agents.at(-1)?.sent).not.toHaveLength(0))
  agents.at(-1)?.answer('했어요')
  // Waits for the idle phase, since work that is due while the turn is still ending would be held
  // back.
  await vi.waitFor(async () => expect((await call('zun.history', {})).phase).toBe('idle'))
}

const withProject = async () => {
  const app = await checksEngine(june(1, 12))
  const dir = declare(tempFolder())
  // The log holds one JSON object per line. `at` is in seconds, as the step with `at: 5` and its
  // 5000 milliseconds show below.
  const logged = (line: object) => appendFileSync(path.join(dir, 'jobs.jsonl'), `${JSON.stringify(line)}\n`)
  // This success is logged before the project is added. It is the old state that must not start a
  // follower.
  logged({ event: 'release', ok: true, at: 1 })
  const { project } = await app.call('project.add', { dir })
  return { ...app, project, logged }
}

// Each case spoils one rule of the valid `TIMED`. With its schedule kept, `after` sets two
// triggers at once. A blank schedule leaves only `after`, so the check of the job's name is
// reached.
test.each<[Partial<AutomationFields>, string]>([
  [{ title: ' ' }, '이름을 적어 주세요'],
  [{ prompt: undefined }, '할 일을 적어 주세요'],
  [{ prompt: '가'.repeat(4001) }, '할 일은 4000자까지 적을 수 있어요'],
  [{ after: 'x' }, '중 하나만 정해 주세요'],
  [{ after: 'x', schedule: ' ' }, "'x'라는 일을 몰라요. 이 PC의 프로젝트가"],
  [{ schedule: '매일' }, '일정을 읽을 수 없어요'],
  [{ id: 'auto-gone' }, '그런 자동화가 없어요'],
])('a save is refused, case %#', async (wrong, why) => {
  const { call } = await checksEngine(june(1, 8))
  await expect(call('automations.save', { ...TIMED, ...wrong })).rejects.toThrow(why)
  // A refused save must not leave a row behind.
  expect((await call('checks.list', {})).checks).toEqual([])
})

describe('a timed automation', () => {
  test('it goes to the assistant at its time, and not again while that message is pending', async () => {
    const app = await checksEngine(june(1, 8))
    // The extra spaces are deliberate. The row below has to show the schedule with single ones.
    const id = await save(app, { ...TIMED, schedule: '0  9 * * * ' })
    await app.clock.advance(HOUR)
    expect(await sent(app)).toEqual(['⏰ 자동화 · 백업\n\n정리해 줘'])
    // The agent receives a bracketed preface before the message, which the conversation itself
    // does not show.
    await vi.waitFor(() => expect(app.agents[0]?.sent[0]?.text).toMatch(/^\[이 요청은 사람이 만든.+\]\n\n⏰/))

    // The agent has not answered yet, so the run by hand is skipped and no second message is
    // queued.
    await app.call('checks.runNow', { id })
    expect(await app.row(id)).toMatchObject({ schedule: '0 9 * * *', lastRun: { status: 'skipped' } })
    await answer(app)
    await app.call('automations.remove', { id })
    await app.clock.advance(24 * HOUR)
    // A whole day after the removal there is no row and still only the first message.
    expect([await app.row(id), (await sent(app)).length]).toEqual([undefined, 1])
  })

  test('it comes the next day also when its question was never answered', async () => {
    const app = await checksEngine(june(1, 8))
    const id = await save(app, { ...TIMED, title: '약' })
    await app.clock.advance(HOUR)
    await vi.waitFor(() => expect(app.started).toHaveLength(1))
    // The request is kept as a promise, because it stays open until the run of the next day passes
    // it over.
    const asked = app.started[0]?.canUseTool('AskUserQuestion', { questions: [{ question: '약 먹었어요?' }] })
    await app.clock.advance(24 * HOUR)
    expect(await asked).toMatchObject({ behavior: 'deny', message: expect.stringContaining('넘겼어요') })
    expect(await app.row(id)).toMatchObject({ lastRun: { status: 'done', at: june(2, 9) } })
    expect(await sent(app)).toHaveLength(2)
  })

  test('its question waits for half an hour when another one of the same time has to come', async () => {
    const app = await checksEngine(june(1, 8))
    // Both are due at 9:00. The first one takes the turn and the second one waits behind its
    // question.
    for (const title of ['약', '백업']) await save(app, { ...TIMED, title })
    await app.clock.advance(HOUR)
    await vi.waitFor(() => expect(app.started).toHaveLength(1))
    const passedOver = vi.fn()
    const questions = [{ question: '약 먹었어요?' }]
    void app.started[0]?.canUseTool('AskUserQuestion', { questions }).then(passedOver)
    await cards(app, 1)
    // The limit is tested from both sides: after 29 minutes the question is still open, one minute
    // later it is passed over.
    await app.clock.advance(29 * MINUTE)
    expect(passedOver).not.toHaveBeenCalled()
    await app.clock.advance(MINUTE)
    expect(passedOver).toHaveBeenCalled()
    // Passing over the question does not end the turn. The second automation is sent only after
    // this answer.
    app.agents[0]?.answer('약 드실 시간이에요')
    await vi.waitFor(() => expect(app.agents[0]?.sent[1]?.text).toContain('백업'))
  })

  // The last column is the number of cards that stay. A question is dropped with its denial, while
  // the consent to a plan remains for a later decision.
  test.each([
    ['AskUserQuestion', { questions: [{ question: '어느 폴더요?' }] }, 0],
    ['ExitPlanMode', { plan: '지울게요' }, 1],
  ])("it takes the place of the person's own %s of long ago", async (tool, input, left) => {
    const told: string[] = []
    const app = await checksEngine(june(1, 8), [], { notify: (title) => told.push(title) })
    await save(app, TIMED)
    await app.call('zun.send', { text: '정리해 줘' })
    await vi.waitFor(() => expect(app.started).toHaveLength(1))
    const asked = app.started[0]?.canUseTool(tool, input)
    await cards(app, 1)
    await app.clock.advance(HOUR)
    expect(await asked).toMatchObject({ behavior: 'deny' })
    // No notification is expected, because the automation got its turn and nothing was left
    // waiting.
    expect([(await app.call('zun.history', {})).approvals.length, told]).toEqual([left, []])
  })

  test('it is announced when a consent of a moment ago keeps it waiting', async () => {
    const told: string[] = []
    // At 9:00 the consent is only ten minutes old. That is too fresh to be passed over, so the
    // person is told what is waiting.
    const app = await checksEngine(june(1, 8, 50), [], { notify: (title) => told.push(title) })
    await save(app, TIMED)
    await app.call('zun.send', { text: '정리해 줘' })
    await vi.waitFor(() => expect(app.started).toHaveLength(1))
    void app.started[0]?.canUseTool('ExitPlanMode', { plan: '지울게요' })
    await cards(app, 1)
    await app.clock.advance(10 * MINUTE)
    expect(told).toEqual(['⏰ 자동화 · 백업'])
  })

  // The slot of 9:00 passes while the application is closed. It is caught up at 9:30 if the
  // automation was saved at 8:59, but not if it was saved at 9:10.
  test.each([
    [june(1, 8, 59), 1],
    [june(1, 9, 10), 0],
  ])('only a slot after its save is caught up, case %#', async (savedAt, runs) => {
    const app = await checksEngine(savedAt)
    await save(app, TIMED)
    expect(await sent(await app.restart(june(1, 9, 30)))).toHaveLength(runs)
  })

  /** Returns the messages that the agents received since the last start, after answering each at once. */
  const worked = async (app: App) => {
    const texts: (string | undefined)[] = []
    for (;;) {
      await app.clock.advance(0)
      const [agent] = app.agents
      // The loop ends when a round brings no message beyond those already answered.
      if (!agent || agent.sent.length === texts.length) return texts
      // Keeps just the title. A message that is no automation gives undefined, so it would show up
      // in the comparison.
      texts.push(/⏰ 자동화 · (.+)/.exec(agent.sent.at(-1)?.text ?? '')?.[1])
      agent.answer('했어요')
    }
  }

  test('those that still waited for their turn when the application ended get it at the next start, once', async () => {
    const app = await checksEngine(june(1, 8))
    for (const title of ['하나', '둘']) await save(app, { ...TIMED, title })
    // The first one is with the agent and the second one still waits when the application ends.
    await app.clock.advance(HOUR)
    const again = await app.restart(june(1, 9, 30))
    // Both get their turn again, yet the conversation holds two messages and not four.
    expect([await worked(again), (await sent(again)).length]).toEqual([['하나', '둘'], 2])
  })

  test('one that waited overnight still gets its turn unless it comes soon anyway', async () => {
    const app = await checksEngine(june(1, 8))
    // At 7:00 on June 2 the daily ones are due again within two hours, so their missed turns are
    // dropped. The weekly one would come only six days later and is made up for.
    for (const schedule of ['0 8 * * *', '0 9 * * *', '0 9 * * 1']) {
      await save(app, { ...TIMED, title: schedule, schedule })
    }
    await app.clock.advance(HOUR)
    expect(await worked(await app.restart(june(2, 7)))).toEqual(['0 9 * * 1'])
  })

  test('an edit can make it follow an event, and back', async () => {
    const app = await withProject()
    const id = await save(app, TIMED)
    // Saving with an id changes the existing automation. `schedule` is absent here, since only one
    // trigger is allowed.
    await save(app, { ...FOLLOWER, id })
    const again = await app.restart(june(1, 13))
    // An automation that follows an event has no next time.
    expect(await again.row(id)).toMatchObject({ scheduleText: '릴리스이(가) 끝난 뒤', nextAt: null })
    await save(again, { ...TIMED, id })
    // It is 13:00, so the slot of 9:00 has passed today and the next one is on June 2.
    expect(await again.row(id)).toMatchObject({ scheduleText: '매일 09:00', nextAt: june(2, 9) })
  })
})

test('whoever waits for a draft learns at once that every login is at its limit', async () => {
  const { call, agents } = await checksEngine(june(1, 8))
  // The draft is not awaited yet, because it settles only after the agent's failure below.
  const draft = call('automations.draft', { text: '아침마다 빵을 알려 줘' })
  await vi.waitFor(() => expect(agents[0]?.sent).not.toHaveLength(0))
  agents[0]?.answer('', { ok: false, error: 'rate_limit' })
  await expect(draft).rejects.toThrow('한도')
})

describe("a project's jobs", () => {
  test('only a newer success starts the automations that follow it, once', async () => {
    const app = await withProject()
    await save(app, FOLLOWER)
    app.logged({ event: 'release', ok: false, at: 2 })
    await app.clock.advance(5 * MINUTE)
    expect(await sent(app)).toEqual([])
    // Two successes between two looks at the log count as one start.
    for (const at of [3, 4]) app.logged({ event: 'release', ok: true, at })
    await app.call('checks.list', {}) // listing must not use up the event
    await app.clock.advance(5 * MINUTE)
    // The assistant has to be free again, or the second interval could not show that the event is
    // used up.
    await answer(app)
    await app.clock.advance(5 * MINUTE)
    expect(await sent(app)).toEqual(['⏰ 자동화 · 공지\n\n공지를 써 줘'])
  })

  test('a line of a clock that ran far ahead silences no event, also where it did so before', async () => {
    const app = await withProject()
    await save(app, FOLLOWER)
    // This time lies 29 days ahead. It must neither start the follower nor become the mark that
    // later events have to exceed.
    app.logged({ event: 'release', ok: true, at: june(30, 0) / 1000 })
    await app.clock.advance(5 * MINUTE)
    expect(await sent(app)).toEqual([])
    // `at: 2` is newer than the first success at 1, so it still counts after the line from the
    // future.
    app.logged({ event: 'release', ok: true, at: 2 })
    await app.clock.advance(5 * MINUTE)
    expect(await sent(app)).toHaveLength(1)

    await answer(app)
    // The engine is stopped first, so that it cannot overwrite the value that is put into its
    // database here.
    await app.engine.stop()
    const db = openDb(path.join(app.dataDir, 'engine.db'))
    // Stores a mark in the future, as if such a line had been accepted before. The success at 3
    // has to get through all the same.
    db.prepare("UPDATE settings SET value = ? WHERE key = 'automations.events.seen'").run(
      JSON.stringify({ release: june(30, 0) }),
    )
    db.close()
    const again = await checksEngine(june(1, 13), [], { dataDir: app.dataDir })
    app.logged({ event: 'release', ok: true, at: 3 })
    await again.clock.advance(5 * MINUTE)
    expect(await sent(again)).toHaveLength(2)
  })

  test('a start waits behind unattended work, also across a restart', async () => {
    const app = await withProject()
    await save(app, FOLLOWER)
    const off = await save(app, { ...FOLLOWER, title: '꺼질 일' })
    // The run by hand occupies the assistant, so the event finds unattended work ahead of it.
    await app.call('checks.runNow', { id: await save(app, TIMED) })
    app.logged({ event: 'release', ok: true, at: 2 })
    await app.clock.advance(10 * MINUTE)
    expect(await sent(app)).toHaveLength(1)
    // This follower is switched off while its start is still waiting, and must not run afterwards.
    await app.call('checks.toggle', { id: off, enabled: false })
    await answer(app)
    // The event survives the restart and starts the enabled follower. The slice drops the message
    // of the run by hand.
    expect((await sent(await app.restart(june(1, 13)))).slice(1)).toEqual([
      '⏰ 자동화 · 공지\n\n공지를 써 줘',
    ])
  })

  test('a declared step shows its outcome, can only be run again, and goes with its project', async () => {
    const app = await withProject()
    const follower = await save(app, FOLLOWER)
    app.logged({ event: 'upload', ok: false, at: 5, exit: 3, version: '1.2' })
    // The declared step comes first in the list, before the saved follower.
    const [step] = (await app.call('checks.list', {})).checks
    const { id = '', automation } = step ?? {}
    // Five seconds in the log become 5000 milliseconds, and the version and the exit code are
    // joined into the detail.
    expect(automation?.declared?.last).toEqual({ ok: false, at: 5000, detail: '1.2 · exit 3' })
    // Clears the earlier events, so that anything in the list afterwards comes from the listing
    // itself.
    app.events.length = 0
    await app.call('checks.list', {})
    expect(app.events).toEqual([]) // otherwise the pages would ask for the list endlessly

    // The step belongs to the project's declaration, so it cannot be removed as a saved automation
    // can.
    await expect(app.call('automations.remove', { id })).rejects.toThrow('그런 자동화가 없어요')
    await app.call('checks.runNow', { id })
    expect(await sent(app)).toEqual([
      expect.stringMatching(/^⏰ 자동화 · store\n[\s\S]+```sh\nbin\/up.sh now\n```$/),
    ])

    await app.call('project.remove', { id: app.project.id })
    // The step disappears with its project, but the person's follower stays. Its text falls back
    // to the raw name "release", because the declared label is gone.
    expect(await app.call('checks.list', {})).toMatchObject({
      checks: [{ id: follower, scheduleText: 'release이(가) 끝난 뒤' }],
      events: [],
    })
  })
})
