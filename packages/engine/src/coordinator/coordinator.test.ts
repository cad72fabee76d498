/*
 * Exercises coordinators and their threads through the engine's calls and the coordinator's tools,
 * with agents whose answers the tests supply by hand. Each test begins with `setUp`; the boss then
 * starts threads, the test answers for them, and `thread_report`, the memos or the database show
 * what came back. A turn stays open until the test answers it, so the order of the answers decides
 * whether a memo is held or delivered. The last test reopens database images taken between
 * commits, to cover a kill at those points.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { type Coordination, MINUTE, openCoordination } from '../../testing/coordination-fixture'
import { tempFolder } from '../../testing/temp-db'
import type { Db } from '../core'
import { COORDINATOR_COPY as COPY } from './texts'

/**
 * The boss lives in `shop`, and its first message names `site`. Until that first turn is answered,
 * the boss may therefore start threads in both projects.
 */
const setUp = async () => {
  const pc = await openCoordination()
  const shop = await pc.addProject('shop')
  const site = await pc.addProject('site')
  return { pc, shop, site, boss: await pc.converse(shop, [site]) }
}

const memosOf = async (pc: Coordination, key: string) =>
  (await pc.texts(key)).filter((text) => text.startsWith('[조율 메모'))

test('a thread gets its task behind a note, cannot coordinate, and each of its tagged turns reports', async () => {
  const { pc, boss } = await setUp()
  const thread = await pc.startThread(boss, '메뉴')
  const { agent, options } = await pc.childOf(thread.key)
  // The note stands in brackets before the task and names the conversation that sent it; a blank
  // line separates the two.
  expect(agent.sent[0]?.text).toMatch(/^\[조율 대화 '일을 나눠 줘'가 보낸 일이에요\..*\]\n\n메뉴 해 줘$/)
  expect(options.mcpServers).not.toHaveProperty(['pelmoria-coordinator'])
  expect((await pc.tool(boss, 'thread_report', { thread: thread.id })).refusal).toBe(COPY.noReport)

  // A second task is sent while the first is unanswered, so the next two answers belong to the
  // boss's tasks. The third answers the person's own message and must not become a report.
  await pc.tool(boss, 'thread_send', { thread: thread.id, text: '가격도' })
  await pc.answer(thread.key, '첫 답')
  await pc.answer(thread.key, '둘째 답')
  await pc.call('session.send', { key: thread.key, text: '사람이 직접' })
  await pc.answer(thread.key, '사람에게')

  const report = await pc.tool(boss, 'thread_report', { thread: thread.id })
  // Two reports were unread: the newest one gives the status, and the other is counted as earlier.
  expect(report.json).toMatchObject({ status: 'done', state: 'done', earlier_unread: 1 })
  // Reports come newest first, behind a line that says whose words they are.
  expect(report.texts.slice(1)).toEqual([COPY.from('메뉴'), '둘째 답', '첫 답'])
  expect((await pc.tool(boss, 'thread_list')).json.threads).toMatchObject([{ unread_reports: 0 }])
  // The boss has not ended its first turn, so both reports share a single memo that names the
  // thread once.
  expect(await memosOf(pc, boss)).toEqual([COPY.wake([{ id: thread.id, title: '메뉴' }])])
})

test('a thread that fails without an answer reports why', async () => {
  const { pc, boss } = await setUp()
  const thread = await pc.startThread(boss, '메뉴')
  const { agent } = await pc.childOf(thread.key)
  // The agent's own English text is not what the boss should see: the report has to word the
  // `authentication_failed` error in the engine's language.
  agent.answer('Please run /login', { ok: false, error: 'authentication_failed' })
  await vi.waitFor(async () => {
    const { json, texts } = await pc.tool(boss, 'thread_report', { thread: thread.id })
    expect(json).toMatchObject({ status: 'failed' })
    expect(texts.at(-1)).toContain('로그인을 확인해야 해요')
  })
})

test('what a thread finishes in the background after its answer is reported too', async () => {
  const { pc, boss } = await setUp()
  const thread = await pc.startThread(boss, '메뉴')
  await pc.answer(thread.key, '메뉴를 만들었고, 검사가 아직 돌아요')
  const { agent } = await pc.childOf(thread.key)
  // The agent may say nothing when this wake-up comes.
  const plan = { name: 'ScheduleWakeup', input: { delaySeconds: 1200 } }
  // The agent starts to run again although nobody has sent it a message.
  agent.push({ kind: 'activity', text: '', tool: plan }, { kind: 'running' })
  // An empty `answers` list means that this result replies to no message. It must still be
  // reported, or the boss would never learn how the check went.
  agent.answer('검사도 통과했어요', { answers: [] })
  await vi.waitFor(async () => {
    const { texts } = await pc.tool(boss, 'thread_report', { thread: thread.id })
    // The first two texts are the JSON and the line naming the source; the answers follow, newest
    // first.
    expect(texts.slice(2)).toEqual(['검사도 통과했어요', '메뉴를 만들었고, 검사가 아직 돌아요'])
  })
  const ends = (await pc.texts(boss)).filter((text) => text === COPY.ended('메뉴', 'done'))
  // One line for the first answer and one for the background result.
  expect(ends).toHaveLength(2)

  // This run comes without a planned wake-up before it. The two earlier reports have been read by
  // now, so the last text has to be the new answer; a report still unread would stand behind it.
  agent.push({ kind: 'running' })
  agent.answer('배포도 끝났어요', { answers: [] })
  await vi.waitFor(async () => {
    const { texts } = await pc.tool(boss, 'thread_report', { thread: thread.id })
    expect(texts.at(-1)).toBe('배포도 끝났어요')
  })
})

test('what a thread does after a late yes is reported too', async () => {
  const { pc, boss } = await setUp()
  await pc.call('approval.setMode', { mode: 'auto' })
  const thread = await pc.startThread(boss, '메뉴')
  const { options } = await pc.childOf(thread.key)
  const push = () => options.canUseTool('Bash', { command: 'git push --force' })
  // Not awaited here, because the promise settles only when the clock below has moved on.
  const unanswered = push()
  await pc.tool(boss, 'thread_send', { thread: thread.id, text: '가격도' })
  // After half an hour without an answer the agent is told no, so that its turn can end, but the
  // card stays open for the person.
  await pc.clock.advance(30 * MINUTE)
  expect(await unanswered).toMatchObject({ behavior: 'deny' })
  await pc.answer(thread.key, '아직 못 올렸어요')
  // The first task is answered and the second is not, hence `working`; `asking: 1` is the card
  // that outlived its denial.
  expect((await pc.tool(boss, 'thread_list')).json.threads).toMatchObject([{ state: 'working', asking: 1 }])
  await pc.answer(thread.key, '가격을 넣었어요')

  const [card] = (await pc.call('nudge.list', {})).groups.flatMap(({ items }) => items)
  // The late yes goes to the card that the nudge list still shows. The same command, asked again,
  // then passes without a new card.
  await pc.call('approval.decide', { id: card?.approval.id ?? '', decision: 'approve' })
  expect(await push()).toEqual({ behavior: 'allow' })
  await pc.answer(thread.key, '이제 올렸어요')
  const { texts } = await pc.tool(boss, 'thread_report', { thread: thread.id })
  // The boss sent two tasks but gets three reports: the work after the approval counts as well.
  expect(texts.slice(2)).toEqual(['이제 올렸어요', '가격을 넣었어요', '아직 못 올렸어요'])
})

test('a thread that the person has begun goes on with its tests whatever it has read, and no other one', async () => {
  const { pc, shop, boss } = await setUp()
  await pc.call('approval.setMode', { mode: 'all' })
  /** Which of these commands wait for approval after the thread has read something. */
  const asking = async ({ key }: { key: string }) => {
    const { options } = await pc.childOf(key)
    // This call makes the thread one that has read something from outside, which is what the test
    // varies against.
    await options.canUseTool('mcp__notes__read_page', { id: '1' })
    // Awaiting these would hang on a command that waits for approval. Advancing the clock by 0
    // lets both requests settle before the cards are listed.
    for (const command of ['npm test', 'git push']) void options.canUseTool('Bash', { command })
    await pc.clock.advance(0)
    const { approvals } = await pc.call('session.history', { key })
    // The cards are declined so that the next call for the same thread starts with none open.
    for (const { id } of approvals) await pc.call('approval.decide', { id, decision: 'decline' })
    return approvals.map(({ input }) => (input as { command: string }).command)
  }
  const thread = await pc.startThread(boss, '메뉴')
  // The thread was started in the turn of the person's own message, so `npm test` runs without a
  // card and only the push waits.
  expect(await asking(thread)).toEqual(['git push'])

  // Its report tells the coordinator what others have written.
  await pc.answer(boss)
  // With its first turn over, the boss is now in the turn of the memo. A task sent from there
  // leaves the older thread as it was, but a thread started there has to ask for its tests too.
  await pc.answer(thread.key)
  await pc.tool(boss, 'thread_send', { thread: thread.id, text: '가격도' })
  expect(await asking(thread)).toEqual(['git push'])
  expect(await asking(await pc.startThread(boss, '간판'))).toEqual(['npm test', 'git push'])

  // Once the boss is the project's manager, even the thread from the person's turn has to ask for
  // its tests.
  await pc.call('project.setPm', { projectId: shop, sessionKey: boss })
  expect(await asking(thread)).toEqual(['npm test', 'git push'])
})

test('a thread that is removed while it works reports that it has stopped', async () => {
  const { pc, boss } = await setUp()
  const thread = await pc.startThread(boss, '메뉴')
  // Ends the boss's turn first, so that the memo about the removal is delivered at once and not
  // held.
  await pc.answer(boss)
  await pc.call('session.remove', { key: thread.key })
  expect(await memosOf(pc, boss)).toHaveLength(1)
  expect(await pc.texts(boss)).toContain(COPY.ended('메뉴', 'interrupted'))
  const report = await pc.tool(boss, 'thread_report', { thread: thread.id })
  expect(report.json).toMatchObject({ status: 'interrupted', state: 'removed' })
})

test('a word of the person’s just before the end does not replace the report', async () => {
  const { pc, boss } = await setUp()
  const thread = await pc.startThread(boss, '메뉴')
  const { agent } = await pc.childOf(thread.key)
  // The thread must be in the middle of the boss's task when the person writes, hence the wait for
  // `running`.
  agent.push({ kind: 'running' }, { kind: 'picked-up', id: agent.sent[0]?.id ?? '' })
  await vi.waitFor(async () =>
    expect((await pc.call('session.history', { key: thread.key })).phase).toBe('running'),
  )
  // `now` hands the message to the running turn, so one run yields two results before it goes
  // idle.
  await pc.call('session.send', { key: thread.key, text: '고마워', now: true })
  const [task, thanks] = agent.sent.map(({ id }) => id)
  const result = { kind: 'result', ok: true, error: null, resetsAt: null } as const
  // Only this result lists the boss's task in `answers`. The reply to the thanks comes later but
  // lists the other id, so taking simply the last text before `idle` would report the wrong words.
  agent.push({ ...result, text: '메뉴를 만들었어요', answers: [task ?? ''] })
  agent.push(
    { kind: 'picked-up', id: thanks ?? '' },
    { ...result, text: '천만에요', answers: [thanks ?? ''] },
  )
  agent.push({ kind: 'idle' })
  await vi.waitFor(async () => expect((await pc.texts(thread.key)).at(-1)).toBe('천만에요'))
  const { texts } = await pc.tool(boss, 'thread_report', { thread: thread.id })
  expect(texts.at(-1)).toBe('메뉴를 만들었어요')
})

test('a memo’s turn reaches no other project, and nobody reaches the threads of another coordinator', async () => {
  const { pc, shop, boss } = await setUp()
  const far = await pc.startThread(boss, '먼 일', 'site')
  // Ends the turn that named `site`. The thread's answer then opens a memo's turn, which names no
  // project, so both sending to the existing thread there and starting a new one are refused.
  await pc.answer(boss)
  await pc.answer(far.key)

  const more = { thread: far.id, text: '더' }
  expect((await pc.tool(boss, 'thread_send', more)).refusal).toBe(COPY.notTaggedSend('site'))
  await expect(pc.startThread(boss, '또', 'site')).rejects.toThrow(COPY.notNamed('site'))
  // Quotes and brackets alone leave no usable title.
  await expect(pc.startThread(boss, '"()"')).rejects.toThrow(COPY.noTitle)
  // The stranger is in the same project as the boss, which shows that access depends on the
  // conversation and not on the project.
  const stranger = await pc.converse(shop)
  for (const name of ['thread_send', 'thread_report']) {
    expect((await pc.tool(stranger, name, more)).refusal).toBe(COPY.noThread(far.id))
  }
})

test('the list leaves out old threads with nothing new, so that it still fits after a year', async () => {
  const { pc, shop, boss } = await setUp()
  const first = await pc.startThread(boss, '처음')
  await pc.answer(first.key)
  // Rows are written directly, since starting 60 threads through the tool would be slow.
  // `removed_at` is set and they have no reports, so they count as settled.
  const add = pc.db.prepare(
    `INSERT INTO coordinator_threads (id, coordinator, session_key, project_id, title, created_at, removed_at)
     VALUES (?, ?, ?, ?, '옛일', ?, 1)`,
  )
  for (let n = 0; n < 60; n++) add.run(`th_${n}`, boss, `${n}`, shop, pc.clock.now() + n)
  const listed = async () => {
    const { threads, older_settled } = (await pc.tool(boss, 'thread_list')).json
    return [threads.length, threads[0].thread, older_settled]
  }
  // The newest 50 settled threads are listed, `th_10` to `th_59`, which leaves 10 out. `first` is
  // older than all of them but has an unread report, so it comes on top of the 50.
  expect(await listed()).toEqual([51, first.id, 10])
  // Reading the report settles `first` as well: of 61 settled threads 50 stay, and the 11 left out
  // now include it.
  await pc.tool(boss, 'thread_report', { thread: first.id })
  expect(await listed()).toEqual([50, 'th_10', 11])
})

test('the threads and a report that waits follow a long conversation into the one where it goes on', async () => {
  const { pc, shop, boss } = await setUp()
  const thread = await pc.startThread(boss, '메뉴')
  await pc.answer(thread.key)
  const { agent } = await pc.childOf(boss)
  // Reports a context large enough for the conversation to be continued in a new one.
  agent.push({ kind: 'context', tokens: 300_000 })
  for (let turn = 0; turn < 2; turn++) await pc.answer(boss) // the person's and the memo's
  await pc.clock.advance(3 * MINUTE)
  await pc.tool(boss, 'thread_send', { thread: thread.id, text: '음료도' })
  // This report arrives while the boss is still the old conversation, and nobody reads it there.
  // It is the one that has to move along.
  await pc.answer(thread.key)
  await pc.answer(boss, '## 목표\n가게를 연다')
  const { sessions } = await pc.call('session.list', { projectId: shop })
  // The continuation is found by exclusion: it is the session that is neither the boss nor the
  // thread.
  const next = sessions.find(({ key }) => ![boss, thread.key].includes(key))?.key ?? ''
  // Ends the new conversation's first turn, so that the waiting memo can come in.
  await pc.answer(next)
  expect((await pc.texts(next)).at(-1)).toContain(thread.id)
  expect((await pc.tool(next, 'thread_send', { thread: thread.id, text: '가격도' })).refusal).toBeUndefined()
})

test('the threads of a beta conversation are beta', async () => {
  const { pc, shop } = await setUp()
  const { key } = (await pc.call('session.create', { projectId: shop })).session
  // Beta is set before the first message. The thread takes it over and has it locked.
  await pc.call('session.setBeta', { key, on: true })
  await pc.call('session.send', { key, text: '나눠 줘' })
  const thread = await pc.startThread(key, '메뉴')
  const { sessions } = await pc.call('session.list', { projectId: shop })
  expect(sessions.find((one) => one.key === thread.key)?.beta).toEqual({ on: true, locked: true })
  expect(pc.logged('route.decision')).toEqual([
    { thread: thread.id, session: thread.key, provider: 'claude', model: null, reason: 'default' },
  ])
})

test('a removed thread keeps its report; a removed coordinator leaves threads that report to nobody', async () => {
  const { pc, shop, boss } = await setUp()
  // Both are started in the boss's first turn; one is removed after its answer, the other outlives
  // the boss.
  const [gone, left] = [await pc.startThread(boss, '하나'), await pc.startThread(boss, '둘')]
  await pc.answer(gone.key, '남는 답')
  await pc.call('session.remove', { key: gone.key })
  const report = await pc.tool(boss, 'thread_report', { thread: gone.id })
  expect([report.json.state, report.texts[2]]).toEqual(['removed', '남는 답'])

  await pc.call('session.remove', { key: boss })
  await pc.answer(left.key)
  // Removing the boss clears its reports, and the answer that `left` gives afterwards must not add
  // one.
  expect(pc.db.prepare('SELECT * FROM coordinator_reports').all()).toEqual([])
  const [orphan] = (await pc.call('session.list', { projectId: shop })).sessions
  expect([orphan?.threadOf, orphan?.coordinator, orphan?.provider]).toEqual([undefined, undefined, undefined])
})

test('a removed project takes its threads along, and orphans those that it opened elsewhere', async () => {
  const { pc, shop, boss } = await setUp()
  await pc.startThread(boss, '여기')
  await pc.startThread(boss, '저기', 'site')
  await pc.call('project.remove', { id: shop })
  const threads = pc.db.prepare('SELECT title, coordinator FROM coordinator_threads').all()
  // The thread in `shop` is gone with its project. The one in `site` keeps its row, but with no
  // coordinator, since the boss lived in the removed project.
  expect(threads).toEqual([{ title: '저기', coordinator: null }])
})

test('a coordinator hears that a thread has gone with the project in which it worked', async () => {
  const { pc, site, boss } = await setUp()
  const far = await pc.startThread(boss, '먼 일', 'site')
  // The boss's own project stays, so there is still somebody to tell.
  await pc.call('project.remove', { id: site })
  const report = await pc.tool(boss, 'thread_report', { thread: far.id })
  expect(report.json).toMatchObject({ status: 'interrupted', state: 'removed' })
})

/** What the database held after each commit of the work: a process killed there leaves just that. */
const imagesDuring = async (db: Db, work: () => Promise<void>): Promise<Buffer[]> => {
  const images: Buffer[] = []
  // Prepared statements share this prototype, so one spy sees the writes of every statement,
  // including those prepared before the test. The real `run` is taken out first, as the spy has to
  // call it.
  const statements = Object.getPrototypeOf(db.prepare('SELECT 1'))
  const { run } = statements
  const spy = vi.spyOn(statements, 'run').mockImplementation(function (this: unknown, ...params) {
    const result = run.apply(this, params)
    const { database, source } = this as { database: Db; source: string }
    // Inside a transaction nothing is committed yet, so an image is taken only after a run that
    // leaves none open. Inserts into `events` get no image of their own.
    if (!database.inTransaction && !source.includes('INTO events')) images.push(database.serialize())
    return result
  })
  // The prototype is shared, so the spy has to go even when the work fails.
  await work().finally(() => spy.mockRestore())
  return images
}

test('killed at any point, every task ends in one report, and a cut turn in a second one', async () => {
  const { pc, boss } = await setUp()
  const images = await imagesDuring(pc.db, async () => {
    const thread = await pc.startThread(boss, '메뉴')
    for (const text of ['가격도', '사진도']) await pc.tool(boss, 'thread_send', { thread: thread.id, text })
    for (const text of ['답 1', '답 2', '답 3']) await pc.answer(thread.key, text)
  })

  const seen = new Set<string>()
  for (const image of images) {
    // Each image gets its own folder and a fresh engine, which goes through the same start as
    // after a real kill.
    const dataDir = tempFolder()
    writeFileSync(path.join(dataDir, 'engine.db'), image)
    const next = await openCoordination({ dataDir })
    const [thread] = (await next.call('session.threads', { key: boss })).threads
    // The earliest images may predate the thread's row, and then there is nothing to report.
    if (thread) {
      // A thread that still works after the restart was taken up again, and its agent needs an
      // answer.
      const resumed = thread.state === 'working'
      if (resumed) await next.answer(thread.key, '이어서 끝')
      const texts = await next.texts(thread.key)
      const tasks = texts.filter((text) => ['메뉴 해 줘', '가격도', '사진도'].includes(text))
      const answers = texts.filter((text) => text.startsWith('답'))
      // Tasks without an answer must each show up as `interrupted`. With 3 tasks and 1 answer,
      // `cut` is 2. A thread whose first task never reached its history has 0 tasks but still owes
      // one report, hence the minimum of 1.
      const cut = Math.max(tasks.length, 1) - answers.length
      const reports = next.db
        .prepare('SELECT status, answer FROM coordinator_reports ORDER BY rowid')
        .raw()
        .all()
      // A resumed thread has the `interrupted` rows and, after them, one more report for the turn
      // that went on.
      expect(reports).toEqual([
        ...answers.map((answer) => ['done', answer]),
        ...Array(cut).fill(['interrupted', null]),
        ...(resumed ? [['done', '이어서 끝']] : []),
      ])
      // However many rows there are, the boss gets one held message.
      expect(next.logged('coordinator.wake').at(-1)).toMatchObject({ reports: 1 })
      expect((await next.call('session.history', { key: boss })).held).toBe(1)
      seen.add(`${tasks.length} tasks, ${answers.length} answers${resumed ? ', resumed' : ''}`)
    }
    await next.stop()
  }
  // Without this the loop could pass while checking little, for example if no image contained a
  // thread.
  expect([...seen]).toEqual(
    expect.arrayContaining([
      '0 tasks, 0 answers',
      '1 tasks, 0 answers',
      '3 tasks, 0 answers, resumed',
      '3 tasks, 1 answers',
      '3 tasks, 3 answers',
    ]),
  )
}, 60_000)
