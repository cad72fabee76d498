/*
 * Plays conversations against scripted agents whose logins reach a limit, are refused or
 * disappear, or whose record is gone, and checks how the turn goes on. `working` opens a
 * conversation with a running turn; a test then lets the latest agent end with a chosen result and
 * looks at which logins were started, what each agent was told and what the person reads. Time
 * comes from a clock that the tests advance, so waits of hours pass at once. After a scripted
 * event, `settle` must run before the follow-up steps can be checked, and `endsSlowly` holds an
 * agent open so that a stop or a close falls between those steps.
 */
import { expect, test } from 'vitest'
import { writeLogin } from '../../../testing/logins'
import type { ScriptedAgent } from '../../../testing/scripted-agent'
import { openSession, takeUp } from '../../../testing/session-fixture'
import type { AgentResult } from '../../agents'
import { release } from '../child/idle-close'
import { resumeAfterRestart } from '../turns/after-restart'
import { accountFreed, wake } from './limit-wait'

const HOUR = 60 * 60_000
const LIMIT: Partial<AgentResult> = { ok: false, error: 'rate_limit' }
const FAILURE: Partial<AgentResult> = { ok: false, error: 'other' }
/**
 * A complete result, because it is pushed as an event instead of going through `answer`. The empty
 * `answers` fits work outside turns: it replies to no message.
 */
const BACKGROUND_LIMIT: AgentResult = {
  kind: 'result',
  ok: false,
  text: '',
  error: 'rate_limit',
  resetsAt: null,
  answers: [],
}
const GONE: Partial<AgentResult> = { ok: false, answers: [], transcriptGone: true }

/** A conversation with a running turn, and one login for each name. */
const working = async (names: string[], setup?: Parameters<typeof openSession>[0]) => {
  const opened = openSession(setup)
  const { session, agent, agents, settle, started } = opened
  const { accounts } = session.deps
  const ids: string[] = []
  // The logins are added one after another and before the first message, so `ids` has the order of
  // `names` and the turn starts with the first of them. Without names it runs with the person's
  // own login.
  for (const name of names) ids.push((await accounts.add(writeLogin(name))).id)
  session.send('고쳐 줘')
  takeUp(agent())
  await settle()
  return {
    ...opened,
    accounts,
    ids,
    /** The labels of the logins with which the agents were started; for the person's own login, its folder. */
    logins: () =>
      started.map(
        ({ accountDir }) => accounts.rows().find(({ dir }) => dir === accountDir)?.label ?? accountDir,
      ),
    /** The latest agent reads its messages and ends the turn with this result. */
    ends: async (text: string, result?: Partial<AgentResult>) => {
      takeUp(agent())
      agent().answer(text, result)
      await settle()
    },
    // One list of texts for each started agent, in the order of their start: `told()[1]` is what
    // the second agent received.
    told: () => agents.map(({ sent }) => sent.map(({ text }) => text)),
  }
}

/** From now on the agent ends only when the returned function is called. */
const endsSlowly = (agent: ScriptedAgent): (() => void) => {
  let end = () => {}
  // Bound before `close` is replaced, so the real ending can still run once the test permits it.
  const close = agent.close.bind(agent)
  agent.close = async () => {
    await new Promise<void>((resolve) => {
      end = resolve
    })
    await close()
  }
  // Looks up `end` only when called, because `close` sets it. A call before the agent is being
  // closed does nothing, so tests settle first.
  return () => end()
}

/**
 * Its place matters: after a text it shows that the agent is still at work, and before a text it
 * leaves that text as the answer.
 */
const tool = { kind: 'activity', text: '파일 읽기', tool: { name: 'Read', input: {} } } as const

test('a limit in mid-work moves the turn to the next login, which is told everything that is not answered', async () => {
  const { session, agent, ends, settle, logins, told, transcript, of, ids, clock, db } = await working([
    'ann',
    'ben',
  ])
  agent().push({ kind: 'assistant-text', text: '먼저 볼게요' }, tool)
  await settle()
  session.send('서둘러 줘', { now: true })
  // Only the first message is named as answered, and the second was sent while the agent worked.
  // The next login must get both: the question with the note about the switch, then the second
  // message by itself.
  agent().answer('', { ...LIMIT, answers: [agent().sent[0]?.id ?? ''], resetsAt: clock.now() + HOUR })
  await settle()

  expect(logins()).toEqual(['A', 'B'])
  expect(told()[1]).toEqual([
    expect.stringMatching(/^\[pelmoria 메모: 계정 A가 .* 계정 B로 옮겼어요\..*\]\n\n고쳐 줘$/),
    '서둘러 줘',
  ])
  await ends('고쳤어요')
  // The text from before the tool call is missing, since it was no answer. The second message
  // stands after the notice of the switch, although it was sent earlier.
  expect(transcript()).toEqual([
    'user: 고쳐 줘',
    'system: 계정 A가 한도에 닿아 계정 B로 넘어갔어요 · 대화는 그대로 이어져요',
    'user: 서둘러 줘',
    'assistant: 고쳤어요',
  ])
  expect(session).toMatchObject({ phase: 'idle', turn: null, accountId: ids[1] })
  expect(of('account.limited')).toMatchObject([{ accountId: ids[0], until: clock.now() + HOUR }])
  expect(of('account.switched')).toMatchObject([{ from: ids[0], to: ids[1], ladder: 1 }])
  // The switch continues the same turn, so no second start is reported and the one row in `turns`
  // counts the change.
  expect(of('turn.started')).toHaveLength(1)
  expect(db.prepare('SELECT status, switch_count FROM turns').get()).toEqual({
    status: 'done',
    switch_count: 1,
  })
})

test('a limit right after the answer changes the login and asks nothing again', async () => {
  const { session, agent, ends, logins, told, transcript } = await working(['ann', 'ben'])
  agent().push(tool, { kind: 'assistant-text', text: '고쳤어요' })
  await ends('', LIMIT)
  expect(logins()).toEqual(['A', 'B'])
  // The next agent is started but gets no message, because the question was already answered when
  // the limit came.
  expect(told()[1]).toEqual([])
  expect(transcript().at(-1)).toBe('assistant: 고쳤어요')
  expect(session).toMatchObject({ phase: 'idle', turn: null, hasChild: true })
})

test('a child that ends after its login was refused counts as limited', async () => {
  const { agent, settle, logins, told } = await working(['ann', 'ben'])
  agent().push({ kind: 'assistant-text', text: '먼저 볼게요' }, tool)
  // No result follows, only the end of the agent. The rejected login alone must make this a limit
  // and not a failure.
  agent().push({ kind: 'rate-limit', status: 'rejected', resetsAt: null })
  agent().end()
  await settle()
  expect(logins()).toEqual(['A', 'B'])
  expect(told()[1]).toHaveLength(1)
})

test('with every login at its limit the turn waits for the first that can be used again', async () => {
  const { session, ends, accounts, ids, clock, logins, told, transcript } = await working(['ann', 'ben'])
  // B is free after one hour and A after three, so the wait is for B although the turn ran with A.
  accounts.markLimited(ids[1] ?? '', clock.now() + HOUR)
  await ends('', { ...LIMIT, resetsAt: clock.now() + 3 * HOUR })
  expect(transcript().at(-1)).toMatch(
    /^system: 모든 계정이 한도에 닿았어요 · 가장 빠른 계정 B는 .*에 다시 쓸 수 있어요$/,
  )
  // The turn stays open without an agent, and therefore a message sent with `now` is held.
  expect(session).toMatchObject({ phase: 'running', hasChild: false })
  session.send('그리고', { now: true })
  expect(session.held).toBe(1)

  // The wait checks the clock at least once a minute. The check at 59 minutes sets a last timer of
  // 60,000 ms, so nothing starts one millisecond before the hour.
  await clock.advance(HOUR - 1)
  expect(logins()).toEqual(['A'])
  await clock.advance(1)
  expect(logins()).toEqual(['A', 'B'])
  expect(told()[1]?.[0]).toMatch(/고쳐 줘$/)
})

test('a turn that waits for a login which is removed goes on with the person’s own', async () => {
  const { session, ends, accounts, ids, clock, logins, told } = await working(['ann'])
  await ends('', { ...LIMIT, resetsAt: clock.now() + HOUR })
  await accounts.remove(ids[0] ?? '')
  // The awaited login has no row any more, which counts as a reason to resume. No other login is
  // usable, so the choice falls to null, the person's own.
  accountFreed(session, ids[0] ?? '')
  expect(logins().at(-1)).toBe('/login')
  expect(told()[1]?.[0]).toMatch(/고쳐 줘$/)
  expect(session.accountId).toBeNull()
})

test('a login that comes free early is used at once, unless the person wants to stay with theirs', async () => {
  for (const auto of [true, false]) {
    const { session, ends, accounts, ids, clock, logins, told } = await working(['ann'])
    accounts.setAuto(auto)
    await ends('', { ...LIMIT, resetsAt: clock.now() + HOUR })
    const { id } = await accounts.add(writeLogin('ben'))
    // The turn waits for A, so news about B matters only while automatic switching is on.
    // Otherwise the call returns early and the wait goes on.
    accountFreed(session, id)
    await clock.advance(0)
    expect(logins()).toEqual(auto ? ['A', 'B'] : ['A'])
    if (auto) continue
    accounts.clearLimited(ids[0] ?? '')
    // The awaited login is the one already set, so the agent starts again without a switch and
    // reads the note that the limit has ended.
    accountFreed(session, ids[0] ?? '')
    expect(logins()).toEqual(['A', 'A'])
    expect(told()[1]).toEqual([expect.stringMatching(/^\[pelmoria 메모: 사용 한도가 풀려 .*\]\n\n고쳐 줘$/)])
  }
})

test('a wait that is over takes a slot like any other start', async () => {
  let free = true
  const { session, ends, clock, logins } = await working([], { mayStart: () => free })
  await ends('', LIMIT)
  free = false
  // The wait ends while no slot is free. The turn is then parked without a timer, and only `wake`
  // can resume it; the first call finds the slot still taken and parks it again.
  await clock.advance(5 * HOUR)
  expect(session.waitsForSlot).toBe(true)
  wake(session)
  expect(logins()).toEqual(['/login'])
  free = true
  wake(session)
  expect(logins()).toEqual(['/login', '/login'])
  expect(session.waitsForSlot).toBe(false)
})

test('carrying on asks less of the agent’s record each time, and gives up in the end', async () => {
  const { session, ends, started, told, transcript } = await working(['ann', 'ben'])
  await ends('', LIMIT)
  await ends('', FAILURE)
  // Entry 0 is the start with A and entry 1 the one with B. After B fails, entry 2 continues from
  // a fork of the agent's session, and entry 3 gets a summary in place of any session.
  expect(started[2]).toMatchObject({ resume: 'agent-session', forkSession: true })
  expect(told()[2]).toEqual(['고쳐 줘'])
  await ends('', FAILURE)
  expect(started[3]).not.toHaveProperty('resume')
  expect(told()[3]).toEqual(['이전 대화 요약:\n사용자: 고쳐 줘\nAI: \n\n이어서 해 줘.'])
  await ends('', FAILURE)
  // `slice(1)` leaves out the question. Each notice names A and B, as the later steps change how
  // the conversation continues and not the login.
  expect(transcript().slice(1)).toEqual([
    'system: 계정 A가 한도에 닿아 계정 B로 넘어갔어요 · 대화는 그대로 이어져요',
    'system: 계정 A가 한도에 닿아 계정 B로 넘어갔어요 · 같은 내용으로 새 대화를 열어 이어 가요',
    'system: 계정 A가 한도에 닿아 계정 B로 넘어갔어요 · 이전 답을 요약해 새 대화로 이어 가요',
    'system: 대화를 이어 가지 못했어요 · 다시 시켜 주세요',
  ])
  expect(session.view()).toMatchObject({ phase: 'idle', lastTurnFailed: true })
})

// The fifth login is still usable when D reaches its limit, so it is the cap of three changes that
// ends the turn.
test('a turn changes its login three times and no more', async () => {
  const { session, ends, logins, transcript } = await working(['ann', 'ben', 'cid', 'dan', 'eve'])
  for (let i = 0; i < 4; i++) await ends('', LIMIT)
  expect(logins()).toEqual(['A', 'B', 'C', 'D'])
  expect(transcript().at(-1)).toBe(
    'system: 이 작업에서 계정을 세 번 바꿨어요 · 한도가 풀린 뒤 다시 시켜 주세요',
  )
  expect(session.view()).toMatchObject({ phase: 'idle', lastTurnFailed: true })
})

test('a login that is refused needs the person; a turn that has just moved there moves on', async () => {
  const refused = { ok: false, error: 'authentication_failed' } as const
  const { ends, accounts, logins, transcript } = await working(['ann', 'ben', 'cid'])
  await ends('', LIMIT)
  // B is refused right after the turn moved there. The turn goes on to C, and B stays marked for
  // the person to check.
  await ends('', refused)
  expect(logins()).toEqual(['A', 'B', 'C'])
  expect(accounts.list().map(({ status }) => status)).toEqual(['limited', 'needs-check', 'standby'])
  await ends('고쳤어요')

  // With no other login to move to, the refusal ends in a notice that the person must act on.
  const own = await working([])
  await own.ends('Please run /login', refused)
  expect(own.session.history().at(-1)).toMatchObject({
    text: '계정 기본의 로그인을 확인해야 해요 · 설정에서 다시 추가해 주세요',
    meta: { kind: 'needs-check' },
  })
  expect(transcript().at(-1)).toBe('assistant: 고쳤어요')
})

test('a new conversation waits for the limited logins when the person has none of their own', async () => {
  const { session, accounts, clock, ends, logins, told, transcript } = await working([])
  const added = await accounts.add(writeLogin('ann'))
  accounts.markLimited(added.id, clock.now() + HOUR)
  // The same refusal as above, but here a stored login exists. It is limited for an hour, so the
  // turn waits for it instead of asking the person to check their own.
  await ends('', { ok: false, error: 'authentication_failed' })
  expect(transcript().at(-1)).toMatch(/^system: 모든 계정이 한도에 닿았어요 · 가장 빠른 계정 A는/)
  await clock.advance(HOUR)
  expect(logins()).toEqual(['/login', 'A'])
  expect(told()[1]?.[0]).toMatch(/고쳐 줘$/)
  expect(session.accountId).toBe(added.id)
})

test('the work goes on with another login when the person removes the one in use', async () => {
  const { session, accounts, ids, ends, logins, told, transcript } = await working(['ann', 'ben'])
  expect(session.accountDir).toBe(accounts.dirOf(ids[0] ?? ''))
  // The running agent still uses the removed login, while the conversation already points to the
  // next one. Its refusal therefore leads to B without any notice or note.
  await accounts.remove(ids[0] ?? '')
  expect(session.accountDir).toBe(accounts.dirOf(ids[1] ?? ''))
  await ends('', { ok: false, error: 'authentication_failed' })
  // A removed login has no row and so no label; its folder is listed instead, and that contains
  // the id.
  expect(logins()).toEqual([expect.stringContaining(ids[0] ?? ''), 'B'])
  await ends('고쳤어요')
  expect(told()[1]).toEqual(['고쳐 줘'])
  expect(transcript()).toEqual(['user: 고쳐 줘', 'assistant: 고쳤어요'])
})

test('a lost agent session begins afresh with the last question and answer, once', async () => {
  const { ends, agent, settle, started, told, transcript, session } = await working([])
  await ends('고쳤어요')
  // Closes the idle agent, so the next message has to start one that resumes the stored session.
  release(session)
  session.send('하나 더')
  agent().answer('', GONE)
  await settle()
  expect(started.map(({ resume }) => resume)).toEqual([undefined, 'agent-session', undefined])
  expect(told()[2]).toEqual(['이전 대화 요약:\n사용자: 고쳐 줘\nAI: 고쳤어요\n\n하나 더'])
  // The fresh start is tried once. A second loss ends the turn as a failure, and `started` stays
  // at three.
  await ends('', GONE)
  expect(transcript().slice(-2)).toEqual([
    'system: 이 대화의 AI 기록이 지워져 있어요 · 마지막 질문과 답으로 새로 시작했어요',
    'system: AI가 도중에 멈췄어요 · 다시 시켜 주세요',
  ])
  expect(started).toHaveLength(3)
})

test('nothing is said of a lost record when the agent had never answered', async () => {
  const { ends, agent, settle, told, transcript, session } = await working([])
  // This text came with a failed result, so there is no earlier answer to summarize. The third
  // agent gets the same text as the second, and the person reads no notice.
  await ends('키가 맞지 않아요', { ok: false })
  release(session)
  session.send('다시 해 줘')
  agent().answer('', GONE)
  await settle()
  expect(told()[2]).toEqual(told()[1])
  expect(transcript().at(-1)).toBe('user: 다시 해 줘')
})

test('a conversation of an agent program that is no longer used also forgets its model', async () => {
  const { db, cwd } = openSession()
  // Writes the old state straight into the row; the second `openSession` then loads it from the
  // same database.
  db.prepare(
    `UPDATE sessions SET provider = 'gemini', provider_session_id = 'agy:1', provider_model = 'm'`,
  ).run()
  const { session, agent, settle, started, transcript } = openSession({ db, cwd })
  session.send('하나')
  agent().push({ kind: 'running' })
  agent().answer('', GONE)
  await settle()
  expect(started[1]).not.toHaveProperty('model')
  expect(transcript().at(-1)).toMatch(/^system: 이 대화는 Antigravity CLI\(agy\)로 시작했는데/)
  expect(db.prepare('SELECT provider_model FROM sessions').pluck().get()).toBeNull()
})

test.each([
  ['a change of login', ['ann', 'ben'], LIMIT],
  ['a wait for the reset', [], LIMIT],
  ['a fresh start', [], GONE],
])('a stop during %s stops', async (_, names, result) => {
  const { session, agent, agents, settle, transcript } = await working(names)
  // The old agent stays open until `letEnd`, so the stop and the new message both arrive before
  // the follow-up has begun. Only the new message may reach a second agent, without a note about
  // the limit.
  const letEnd = endsSlowly(agent())
  agent().answer('', result)
  await settle()
  await session.interrupt()
  session.send('다른 일')
  letEnd()
  await settle()
  expect(transcript()).toEqual(['user: 고쳐 줘', 'user: 다른 일'])
  expect(agents.slice(1).map(({ sent }) => sent.map(({ text }) => text))).toEqual([['다른 일']])
})

test('a stop ends a wait at once, and closing starts nothing that was to follow', async () => {
  const waiting = await working([])
  await waiting.ends('', LIMIT)
  await waiting.session.interrupt()
  expect(waiting.session).toMatchObject({ phase: 'idle', turn: null })
  // No timer is left that could resume the stopped turn later.
  expect(waiting.clock.waiting).toBe(0)

  const { session, agent, agents, settle, clock } = await working(['ann', 'ben'])
  const letEnd = endsSlowly(agent())
  agent().answer('', LIMIT)
  await settle()
  // Not awaited yet: closing waits for the agent, which ends only with `letEnd`. Awaiting it here
  // would block the test.
  const closed = session.close()
  letEnd()
  await closed
  await settle()
  expect(agents).toHaveLength(1)
  expect(agents[0]?.closed).toBe(true)
  expect(clock.waiting).toBe(0)
})

test('a limit that the agent’s own work meets begins that work again, for whom it was done', async () => {
  // In a project the resumed work keeps the tag of its thread, while in a room it has none. The
  // network is kept in both.
  for (const [kind, tag] of [
    ['project', 'thread:1'],
    ['room', null],
  ] as const) {
    const { session, agent, agents, ends, settle, told, transcript } = await working(['ann', 'ben'], { kind })
    await ends('그래요')
    session.send('조사해 줘', { tag: 'thread:1', network: 'coordinated' })
    takeUp(agent())
    agent().push({ kind: 'subagent-started', id: 's1', title: '', agentType: null, prompt: '' })
    await ends('맡겼어요')
    // Both events come after the turn has ended, so the limit belongs to the subagent's work and
    // is not handled as that of a turn.
    agent().push({ kind: 'running' }, BACKGROUND_LIMIT)
    await settle()

    expect(agents[0]?.closed).toBe(true)
    expect(session.turn).toMatchObject({ tag, network: 'coordinated' })
    expect(told()[1]).toEqual([
      expect.stringMatching(/^\[pelmoria 메모: 계정 A가 .*멈췄어요\..*\]\n\n이어서 해 줘$/),
    ])
    expect(transcript().slice(-2)).toEqual([
      'system: 계정 A가 한도에 닿아 하위 작업이 멈췄어요 · 쓸 수 있는 계정으로 이어서 해요',
      'user: 이어서 해 줘',
    ])
  }
})

test('a stop while the agent’s own work makes room begins nothing again', async () => {
  const { session, agent, agents, ends, settle } = await working(['ann', 'ben'])
  await ends('맡겼어요')
  const letEnd = endsSlowly(agent())
  agent().push({ kind: 'running' }, BACKGROUND_LIMIT)
  await settle()
  // The stop removes the note that was set for the next turn. Once the agent has ended, its
  // absence tells the handler not to send the request to continue.
  await session.interrupt()
  letEnd()
  await settle()
  expect(agents).toHaveLength(1)
  expect(session).toMatchObject({ phase: 'idle', turn: null, backgroundTasks: 0 })
})

test('after a restart, cut work waits while no login can be used', async () => {
  const { accounts, ids, db, cwd, clock } = await working(['ann'])
  accounts.markLimited(ids[0] ?? '', clock.now() + HOUR)
  // Shares the database, clock and logins with the first conversation, whose turn was never
  // finished. That is the cut work which the restart finds.
  const next = openSession({ db, cwd, clock, accounts })
  resumeAfterRestart(next.session, 0)
  expect(next.agents).toHaveLength(0)
  // The turn counts as running although no agent was started: it waits for its limited login and
  // starts when the hour is over.
  expect(next.session).toMatchObject({ phase: 'running', accountId: ids[0] })
  await clock.advance(HOUR)
  expect(next.agent().sent).toMatchObject([{ text: expect.stringMatching(/이어서 해 줘$/) }])
})
