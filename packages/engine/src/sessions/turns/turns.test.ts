/*
 * Tests the way of a message through a session: it begins a turn, joins the running one or waits,
 * and its turn ends with an answer, a note or a stop. The tests play the agent's part by pushing
 * events and answers, and await `settle` before they check the outcome. They read the transcript,
 * where a trailing "…" marks a message that the agent has not read yet, the emitted events, and
 * the texts that reached the agent. A second `openSession` on the same `db` picks up what the
 * first one stored or what the test changed there.
 */
import { mkdirSync, rmSync } from 'node:fs'
import type { Approval } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../../testing/session-fixture'
import { ProviderRefusal } from '../../agents'
import { wake } from '../limits/limit-wait'
import type { Session } from '../session'
import { restoreHeld } from './after-restart'
import type { SendOptions } from './send-options'

test('a message becomes a turn, and the answer ends it with what the agent did', async () => {
  const { session, agent, started, settle, transcript, of, cwd } = openSession()
  const ends: unknown[] = []
  // This listener comes first on purpose: `notifyTurnEnd` guards each one separately, so the next
  // listener must still get its event.
  session.onTurnEnd(() => {
    throw new Error('a careless listener')
  })
  session.onTurnEnd((end) => ends.push(end))

  const id = session.send('안녕')
  expect(session.phase).toBe('starting')
  expect(started).toMatchObject([{ cwd, accountDir: '/login' }])
  takeUp(agent())
  agent().push({ kind: 'activity', text: '파일 읽기', tool: { name: 'Read', input: {} } })
  agent().answer('반가워요')
  await settle()

  expect(transcript()).toEqual(['user: 안녕', 'assistant: 반가워요'])
  expect(session.history()[1]?.meta).toEqual({ steps: ['파일 읽기'] })
  // `setPhase` ignores an unchanged phase, so the second `running` is a repeated phase event from
  // elsewhere, such as `setOwnWork`.
  expect(of('phase').map(({ phase }) => phase)).toEqual(['starting', 'running', 'running', 'idle'])
  expect(of('turn.activity')).toHaveLength(1)
  expect(ends).toEqual([{ tag: null, status: 'done', answer: '반가워요', turnId: id, network: false }])
})

test('messages sent during a turn begin one after the other, each when the agent has come to rest', async () => {
  const { session, agent, settle, transcript } = openSession()
  for (const text of ['하나', '둘', '셋']) session.send(text)
  expect(transcript()).toEqual(['user: 하나', 'user: 둘 …', 'user: 셋 …'])

  takeUp(agent())
  const [first] = agent().sent
  // The result is pushed without an `idle` event. The turn therefore ends, but the agent counts as
  // working and no held message may begin yet.
  agent().push({
    kind: 'result',
    ok: true,
    text: '1',
    error: null,
    resetsAt: null,
    answers: [first?.id ?? ''],
  })
  await settle()
  expect(session.busy).toBe(false)
  session.send('넷') // The agent is still working after its answer.
  // 둘, 셋 and 넷 are held. No turn is running at this point, so it is the phase that keeps 넷 from
  // beginning.
  expect(session.held).toBe(3)

  agent().push({ kind: 'idle' })
  await settle()
  for (const answer of ['2', '3', '4']) {
    takeUp(agent())
    agent().answer(answer)
    await settle()
  }
  expect(agent().sent.map(({ text }) => text)).toEqual(['하나', '둘', '셋', '넷'])
  expect(transcript()).toEqual(
    ['하나', '1', '둘', '2', '셋', '3', '넷', '4'].map(
      (text, i) => `${i % 2 ? 'assistant' : 'user'}: ${text}`,
    ),
  )
})

test('a message for right now goes into the running turn and waits visibly until the agent takes it up', async () => {
  const { session, agent, settle, transcript } = openSession()
  session.send('찾아 줘')
  takeUp(agent())
  await settle()
  session.send('한글로', { now: true })
  // Both texts have reached the agent already; the "…" on the second one only means that the agent
  // has not confirmed reading it.
  const [first, second] = agent().sent
  expect(transcript()).toEqual(['user: 찾아 줘', 'user: 한글로 …'])

  // The first answer may come before the agent has read the second message. The turn then continues.
  agent().push({
    kind: 'result',
    ok: true,
    text: '찾았어요',
    error: null,
    resetsAt: null,
    answers: [first?.id ?? ''],
  })
  agent().push({ kind: 'picked-up', id: second?.id ?? '' })
  await settle()
  // The second message was sent before the answer came, but once picked up it stands below that
  // answer, where the agent really read it.
  expect(transcript()).toEqual(['user: 찾아 줘', 'assistant: 찾았어요', 'user: 한글로'])
  expect(session.busy).toBe(true)
  agent().answer('네')
  await settle()
  expect(transcript().at(-1)).toBe('assistant: 네')
  expect(session.busy).toBe(false)
})

// `steer` combines both origins with `stricter`, whichever came first: `false` with `true` gives
// `true`, and `pm` with `false` stays `pm`. Steering can thus never make a turn more trusted.
test.each([
  [false, true, true],
  ['pm', false, 'pm'],
] as const)('a turn for %s that is steered for %s acts for %s', (first, steered, origin) => {
  const { session } = openSession()
  session.send('하나', { network: first })
  session.send('둘', { network: steered, now: true })
  expect(session.origin).toBe(origin)
})

// `now` is a wish, not a guarantee: where `steerableTurn` returns null, the message falls back to
// the queue.
test('a stopped turn and an agent that cannot be steered leave a message for right now held', async () => {
  const claude = openSession()
  claude.session.send('하나')
  await claude.session.interrupt()
  claude.session.send('둘', { now: true })
  expect(claude.session.held).toBe(1)

  const { session, db } = openSession()
  // The provider is changed in the table, so a new session has to be opened on the same `db` to
  // work with it.
  db.prepare(`UPDATE sessions SET provider = 'codex' WHERE key = ?`).run(session.key)
  const codex = openSession({ db })
  codex.session.send('하나')
  codex.session.send('둘', { now: true })
  expect(codex.session.held).toBe(1)
})

// A held count of 1 needs all of `needsOwnTurn`: the `zun` conversation, an unattended origin and
// a card that counts. Row three differs from row one only in its tool, row four has the person's
// origin, and the last two are in a project. A count of 0 means that the message was steered into
// the running turn. The tag `handoff-start` does not prevent that, since `steerableTurn` refuses
// only `handoff`.
test.each([
  ['zun', 'AskUserQuestion', 'unattended', undefined, 1],
  ['zun', 'Bash', 'exposed', undefined, 1],
  ['zun', 'mail:reply', 'unattended', undefined, 0],
  ['zun', 'Bash', false, undefined, 0],
  ['project', 'Bash', 'unattended', 'handoff-start', 0],
  ['project', 'Bash', 'coordinated', undefined, 0],
] as const)(
  'in %s, what is written beside a card for %s from a turn of %s (%s) waits for a turn of its own: %d',
  (kind, tool, network, tag, held) => {
    const card = { tool } as Approval
    const { session } = openSession({ kind, approvals: { pending: () => [card], raiseLate: () => {} } })
    session.send('약 먹을 시간', { network, tag })
    session.send('3시에 다시 알려 줘', { now: true, typed: true })
    expect(session.held).toBe(held)
  },
)

test('the person goes before automations that have not begun, but not before one that goes on', () => {
  const { session, db, cwd } = openSession({ kind: 'zun' })
  const automation = (id: number, resume = false) =>
    session.send(`${id}`, { tag: `automation:${id}`, network: 'unattended', keepUntil: null, resume })
  for (const id of [1, 2]) automation(id)
  automation(3, true)
  automation(4)
  for (const text of ['질문', '또 질문']) session.send(text)
  // Message 1 is missing because its turn is running. The resumed 3 has passed 2, and the person's
  // messages go in behind 3 but before 2 and 4, in the order in which they were written.
  expect(session.queue.heldTexts.map(({ text }) => text)).toEqual(['3', '질문', '또 질문', '2', '4'])

  const next = openSession({ kind: 'zun', db, cwd })
  // The automations have `keepUntil: null`, so a restart keeps them too. Even so, the person's
  // first question is the one that the new agent gets.
  restoreHeld(next.session)
  expect(next.agent().sent).toMatchObject([{ text: '질문' }])
})

// `send` declines questions only for typed text and an agent that can be steered: the second row
// lacks the first condition, the third row the second.
test.each([
  ['claude', { typed: true }, true],
  ['claude', {}, false],
  ['codex', { typed: true }, false],
])('%s and a message with %o: the questions on cards are passed over: %s', (provider, options, passed) => {
  const { db, session } = openSession()
  db.prepare('UPDATE sessions SET provider = ? WHERE key = ?').run(provider, session.key)
  const next = openSession({ db })
  next.session.send('노란색으로', options)
  expect(next.log.includes('questions passed over')).toBe(passed)
})

// `send` holds a message while `queue.waitingSlot` is set. If the flag outlived the message that
// set it, 둘 would be held although a slot is free. In the third row the callback does nothing, so
// sending 둘 must itself end the wait.
test.each<[string, SendOptions, (session: Session, id: string) => unknown]>([
  ['withdrawn', {}, (session, id) => session.dropHeld(id)],
  ['stopped', {}, (session) => session.interrupt()],
  ['a handoff start that the person overtakes', { tag: 'handoff-start', network: 'unattended' }, () => {}],
])('the wait for a slot ends with the last held message: %s', async (_, options, drop) => {
  let free = false
  const { session, agents } = openSession({ mayStart: () => free })
  await drop(session, session.send('하나', options))
  free = true
  session.send('둘')
  expect(agents[0]?.sent).toMatchObject([{ text: '둘' }])
})

test('without a free slot a message keeps its place at the front until it may start', async () => {
  let free = false
  const { session, agents, agent, settle } = openSession({ mayStart: () => free })
  session.send('하나')
  session.send('둘')
  // Waking without a free slot must neither start an agent nor lose 하나's place before 둘.
  wake(session)
  expect(agents).toHaveLength(0)
  expect(session.waitsForSlot).toBe(true)
  free = true
  wake(session)
  takeUp(agent())
  agent().answer('1')
  await settle()
  expect(agent().sent.map(({ text }) => text)).toEqual(['하나', '둘'])
  expect(session.waitsForSlot).toBe(false)
})

// The text of a `ProviderRefusal` is shown as it is; any other error gives the general advice
// instead of its own message.
test.each([
  [new ProviderRefusal('이 PC에는 없어요'), '이 PC에는 없어요'],
  [new Error('spawn'), 'AI를 시작하지 못했어요 · Claude Code가 설치·로그인돼 있는지 확인해 주세요'],
])('an agent that cannot start says why, and the next message is tried', (error, text) => {
  const { session, transcript, of, db } = openSession({
    startChild: () => {
      throw error
    },
  })
  session.send('하나')
  // `endTurn` removes the held row in the transaction that ends the turn, so a restart does not
  // find the failed message again.
  expect(db.prepare('SELECT count(*) FROM held_messages').pluck().get()).toBe(0)
  expect(transcript()).toEqual(['user: 하나', `system: ${text}`])
  expect(of('turn.ended')).toMatchObject([{ status: 'failed' }])
  expect(session.view()).toMatchObject({ phase: 'idle', lastTurnFailed: true })
})

test('a project folder that has gone fails the turn without an agent, also while one lives', async () => {
  const { session, cwd, agents, agent, settle, transcript } = openSession()
  rmSync(cwd, { recursive: true })
  session.send('하나')
  expect(agents).toHaveLength(0)
  expect(transcript().at(-1)).toMatch(/^system: 프로젝트 폴더를 찾을 수 없어요/)
  expect(session.busyNow).toBe(false)

  mkdirSync(cwd)
  session.send('둘')
  takeUp(agent())
  agent().answer('2')
  await settle()
  rmSync(cwd, { recursive: true })
  session.send('셋')
  // The one text is 둘: 하나 failed before there was an agent, and 셋 was not passed to the living
  // one.
  expect(agent().sent).toHaveLength(1)
  expect(transcript().at(-1)).toMatch(/^system: 프로젝트 폴더를 찾을 수 없어요/)
  expect(session.phase).toBe('idle')
})

test('the pages learn that a held message no longer waits when its folder has gone', async () => {
  const { session, agent, cwd, settle, of } = openSession()
  session.send('하나')
  session.send('둘')
  rmSync(cwd, { recursive: true })
  agent().end()
  await settle()
  // The held count travels in the phase event, so the last event must come after 둘 has left the
  // queue.
  expect(of('phase').at(-1)).toMatchObject({ phase: 'idle', held: 0 })
})

test('half an hour of silence is told once in a turn', async () => {
  const { session, agent, clock, transcript } = openSession()
  session.send('하나')
  takeUp(agent())
  // The limit is 30 minutes. The activity at minute 29 restarts the timer, so minute 58 is still
  // quiet and the note comes at minute 59. The next activity arms the timer again, but
  // `quietPosted` prevents a second note in the hour that follows.
  await clock.advance(29 * 60_000)
  agent().push({ kind: 'activity', text: '일해요' })
  await clock.advance(29 * 60_000)
  expect(transcript()).toHaveLength(1)
  await clock.advance(60_000)
  agent().push({ kind: 'activity', text: '아직 일해요' })
  await clock.advance(60 * 60_000)
  expect(transcript()).toEqual(['user: 하나', 'system: AI가 오래 조용해요 — 필요하면 ■로 멈추세요'])
})

test('a child that cannot gain the app tools makes room for one that has them, unless the person stops', async () => {
  const { db, session: claude, cwd } = openSession()
  db.prepare(`UPDATE sessions SET provider = 'codex' WHERE key = ?`).run(claude.key)
  let tools = false
  const { session, agents, agent, settle, transcript } = openSession({ db, cwd, appToolsNow: () => tools })
  const turn = async (text: string, answer: string) => {
    session.send(text)
    // `agent()` is asked for only after settling, because sending may first replace the agent with
    // a new one.
    await settle()
    agent().push({ kind: 'running' })
    agent().answer(answer)
    await settle()
  }
  await turn('하나', '1')
  tools = true
  await turn('둘', '2')
  expect(agents.map(({ sent }) => sent.map(({ text }) => text))).toEqual([['하나'], ['둘']])

  tools = false
  session.send('셋')
  await session.interrupt()
  await settle()
  // The stop comes before 셋 has led to a third agent, and neither an answer nor a note follows the
  // message.
  expect(agents).toHaveLength(2)
  expect(session).toMatchObject({ phase: 'idle', turn: null })
  expect(transcript().at(-1)).toBe('user: 셋')
})

test('an agent that has planned to wake itself up makes room for one with new tools only afterwards', async () => {
  const offers = ['projects']
  // Each call returns a copy. The test extends `offers` in place, and a list that the session had
  // kept would change along with it, hiding the difference.
  const { session, agents, agent, settle, clock } = openSession({ offersNow: () => [...offers] })
  const lived: number[] = []
  for (const name of ['ScheduleWakeup', 'Read', 'Read', 'Read']) {
    session.send('봐 줘')
    await settle()
    agent().push({ kind: 'running' }, { kind: 'activity', text: name, tool: { name, input: {} } })
    agent().answer('네')
    await settle()
    lived.push(agents.length)
    offers.push('google')
    await clock.advance(25 * 60_000)
  }
  // The offers change after every turn. The messages at minutes 25 and 50 still reach the agent
  // that planned the wake-up, and only the one at minute 75 gets a new agent.
  expect(lived).toEqual([1, 1, 1, 2])
})
