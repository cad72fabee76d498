/*
 * Pushes scripted agent events into a session and checks what they do to the transcript, the
 * running turn and the remembered state. The order of a test matters: `send` gives the agent a
 * message, `takeUp` lets it begin, a result names the messages that it answers, and `settle` waits
 * until the queued events are handled. `agent()` is the latest child, so after one has ended it
 * means its successor. Transcript lines have the form `role: text`, and a trailing `…` marks a
 * message that is still held.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../../testing/session-fixture'
import type { AgentResult } from '../../agents'
import { release } from '../child/idle-close'

/**
 * With `answers` left empty, the result belongs to no message, as when the agent works by itself.
 * A test that wants to end a turn passes the ids of the sent messages.
 */
const result = (text: string, answers: string[] = [], more: Partial<AgentResult> = {}): AgentResult => ({
  kind: 'result',
  ok: true,
  text,
  error: null,
  resetsAt: null,
  answers,
  ...more,
})

/**
 * The first message has been taken up but not answered, so the turn is still running.
 */
const working = async (setup?: Parameters<typeof openSession>[0]) => {
  const opened = openSession(setup)
  opened.session.send('하나')
  takeUp(opened.agent())
  await opened.settle()
  return opened
}

test('the result of work that the agent began by itself does not answer the person', async () => {
  const { session, agent, settle, transcript } = await working()
  agent().answer('1')
  await settle()
  session.send('둘')
  const [, second] = agent().sent
  // This result names no message, so its text is shown while the turn for the second message stays
  // open.
  agent().push(result('하위 작업이 끝났어요'))
  await settle()
  expect(session.busy).toBe(true)
  agent().push(result('2', [second?.id ?? '']), { kind: 'idle' })
  await settle()
  expect(transcript()).toEqual([
    'user: 하나',
    'assistant: 1',
    'user: 둘',
    'assistant: 하위 작업이 끝났어요',
    'assistant: 2',
  ])
  expect(session).toMatchObject({ turn: null, phase: 'idle' })
})

test('an agent that speaks at a time that it had planned says so, and one with nothing to say stays silent', async () => {
  const { session, agent, settle, transcript } = openSession()
  session.send('하나')
  takeUp(agent())
  agent().answer('1')
  // Both rounds are planned, but only the first has text. The notice about the planned time must
  // therefore appear once, not twice.
  for (const text of ['빌드가 끝났어요', '']) {
    agent().push({ kind: 'running' }, result(text, [], { planned: true }), { kind: 'idle' })
  }
  await settle()
  expect(transcript().slice(2)).toEqual([
    'system: AI가 미리 정해 둔 시간이 되어 다시 일했어요',
    'assistant: 빌드가 끝났어요',
  ])
})

test('a new agent that first reports on the work of the one before still owes its answer', async () => {
  const { session, agent, settle, transcript } = openSession()
  session.send('하나')
  // `running` and `idle` arrive before the message was taken up. Ending the turn on that `idle`
  // would lose the person's question.
  agent().push({ kind: 'running' }, result('', [], { ownTurn: true }), { kind: 'idle' })
  await settle()
  expect(session.busy).toBe(true)
  takeUp(agent())
  agent().answer('1')
  await settle()
  expect(transcript()).toEqual(['user: 하나', 'assistant: 1'])
})

test('a turn that begins while the agent works on its own ends like any other', async () => {
  const { session, agent, settle, transcript } = await working()
  agent().answer('1')
  agent().push({ kind: 'running' })
  await settle()
  // The agent's own work counts as background and leaves the phase idle, so a new message starts a
  // turn at once.
  expect(session.view()).toMatchObject({ phase: 'idle', background: 1 })
  session.send('둘')
  session.send('셋', { now: true })
  const [, second, third] = agent().sent.map(({ id }) => id)
  for (const id of [second, third]) agent().push({ kind: 'picked-up', id: id ?? '' })
  // One result names both ids, so a single answer ends the turn for the two messages together.
  agent().push(result('2와 3', [second ?? '', third ?? '']), { kind: 'idle' })
  await settle()
  expect(transcript().at(-1)).toBe('assistant: 2와 3')
  expect(session).toMatchObject({ turn: null, phase: 'idle', backgroundTasks: 0 })
})

test('an agent that only waits for its sub-agents can be talked to', async () => {
  const { session, agent, settle, transcript } = await working()
  session.send('둘')
  agent().push({ kind: 'background', ids: ['a1'] }, result('맡겼어요', [agent().sent[0]?.id ?? '']))
  await settle()
  const id = agent().sent[1]?.id ?? ''
  agent().push({ kind: 'picked-up', id }, result('2', [id]))
  await settle()
  // No `idle` event has been pushed up to here. The results alone must end the turns, or the third
  // message would be held until the sub-agent is done.
  session.send('셋')
  expect(agent().sent.map(({ text }) => text)).toEqual(['하나', '둘', '셋'])
  expect(transcript().at(-1)).toBe('user: 셋')
  expect(session).toMatchObject({ phase: 'running', held: 0 })
})

test('"idle" from before the agent began does not end the turn; at its end an empty answer is told', async () => {
  const { session, agent, settle, transcript } = openSession()
  session.send('하나')
  // The agent has not taken up the message yet, so this `idle` cannot be the end of its turn.
  agent().push({ kind: 'idle' })
  await settle()
  expect(session.busy).toBe(true)
  takeUp(agent())
  agent().answer('')
  await settle()
  expect(transcript()[1]).toMatch(/^system: AI가 답을 남기지 않고 멈췄어요/)
  session.send('/compact')
  takeUp(agent())
  // A command may end without text. The result names it, so the transcript says that it was run
  // instead of reporting a missing answer.
  agent().answer('', { command: 'compact' })
  await settle()
  expect(transcript()[3]).toBe("system: '/compact' 명령을 실행했어요")
})

test('an agent that fails after it has said something also tells why', async () => {
  const { agent, settle, transcript } = await working()
  agent().push({ kind: 'assistant-text', text: '먼저 파일을 볼게요.' })
  // The agent has already spoken in this turn, so the reason for the failure follows as a system
  // line instead of taking the place of the answer.
  agent().push(result('서버가 답하지 못해요', [], { ok: false, error: 'other' }), { kind: 'idle' })
  await settle()
  expect(transcript()).toEqual([
    'user: 하나',
    'assistant: 먼저 파일을 볼게요.',
    'system: 서버가 답하지 못해요',
  ])
})

// In the row for a stopped agent, `error` is null and the text is empty, so nothing is added and
// the earlier answer stays last. A null result stands for a program that ends without any.
test.each([
  ['fails', result('서버가 답하지 못해요', [], { ok: false, error: 'other' }), /^assistant: 서버가/],
  [
    'has its login refused',
    result('401', [], { ok: false, error: 'authentication_failed' }),
    /로그인을 확인/,
  ],
  ['is stopped', result('', [], { ok: false }), /^assistant: 맡겼어요$/],
  ['loses its program', null, /^system: AI가 도중에 멈췄어요/],
] as const)('what the agent left in the background tells of itself when it %s', async (_how, end, told) => {
  const { agent, settle, transcript } = await working()
  agent().push({ kind: 'background', ids: ['b1'] })
  agent().answer('맡겼어요')
  await settle()
  // The task leaves the list before the agent starts to report on it. The failure must still be
  // told, although no background work is listed any more.
  if (end) agent().push({ kind: 'background', ids: [] }, { kind: 'running' }, end, { kind: 'idle' })
  else agent().end()
  await settle()
  expect(transcript().at(-1)).toMatch(told)
})

test.each([
  ['claude', []],
  ['codex', ['a web server']],
] as const)(
  'a %s program that ends with its failed turn tells of that failure alone',
  async (provider, left) => {
    const { session, agent, settle, transcript } = openSession()
    session.setProvider(provider)
    session.send('하나')
    takeUp(agent())
    // `b1` ends just before the failed turn does. With Codex a web server is still listed, but
    // such an agent starts no reports by itself, so the end of the program must not add a second
    // message about an interruption.
    agent().push({ kind: 'background', ids: ['b1', ...left] }, { kind: 'background', ids: [...left] })
    agent().push(result('로그인이 필요해요', [agent().sent[0]?.id ?? ''], { ok: false }))
    agent().end(0)
    await settle()
    expect(transcript()).toEqual(['user: 하나', 'assistant: 로그인이 필요해요'])
  },
)

test('a child that dies takes no message with it: the next one gets what was not taken up', async () => {
  const { session, agents, agent, settle, transcript } = await working()
  // `now` sends the message to the running child, while the next one is held until the turn ends.
  // These are the two places from which a message could get lost when the child dies.
  session.send('지금', { now: true })
  session.send('나중')
  const [dead] = agents
  dead?.push({ kind: 'assistant-text', text: '볼게요.' })
  dead?.end()
  await settle()
  expect(transcript().slice(0, 4)).toEqual([
    'user: 하나',
    'user: 나중 …',
    'assistant: 볼게요.',
    'system: AI가 도중에 멈췄어요 · 다시 시켜 주세요',
  ])
  // The first message was taken up and is not sent again. The second child gets only the one that
  // the dead child had received without taking it up.
  expect(agents.map(({ sent }) => sent.map(({ text }) => text))).toEqual([['하나', '지금'], ['지금']])
  agent().end() // before it had begun
  await settle()
  // The second child ended without beginning, so the third gets a single text, which ends with the
  // held message.
  expect(agent().sent.map(({ text }) => text)).toEqual([expect.stringMatching(/나중$/)])
})

test('nothing from a child that was let go counts any more', async () => {
  const { session, agent, settle, transcript } = await working()
  agent().answer('1')
  await settle()
  // Nothing settles between this push and `release`, so the result is still queued when the child
  // is detached. If it were handled later, it would show up in the next turn.
  agent().push(result('늦은 말'))
  release(session)
  session.send('둘')
  await settle()
  expect(transcript()).toEqual(['user: 하나', 'assistant: 1', 'user: 둘'])
  expect(session.busy).toBe(true)
})

test('files inside the folder are remembered, once and by their full path', async () => {
  const { session, agent, settle, cwd } = await working()
  // The first two paths are the same file, once relative to the folder and once in full, so they
  // give one entry. The other two lie outside the folder and are left out.
  for (const path of ['a.txt', join(cwd, 'a.txt'), '../b.txt', '/etc/c']) {
    agent().push({ kind: 'file-touched', path })
  }
  await settle()
  expect(session.createdFiles).toEqual([join(cwd, 'a.txt')])
})

test('documents that a program made are remembered when the answer names them', async () => {
  const { session, agent, settle, cwd } = await working()
  const made = ['3분기 보고서.docx', '표.xlsx', '발표.pdf']
  for (const name of made) writeFileSync(join(cwd, name), '')
  // The names appear in bold with a particle attached, as a link target in angle brackets, and as
  // code with a leading `./`. The last name has no file on disk and must not be remembered.
  agent().answer('**3분기 보고서.docx**를 썼어요.\n- [표](<표.xlsx>)\n- `./발표.pdf`, 없는.pdf')
  await settle()
  expect(session.createdFiles).toEqual(made.map((name) => join(cwd, name)))
})

test('sub-agents act for whoever the turn acts for, and stop with their child', async () => {
  const { session, agent, settle } = openSession()
  session.receive('해 줘', '동료')
  takeUp(agent())
  agent().push({ kind: 'subagent-started', id: 's1', title: '찾기', agentType: null, prompt: '' })
  agent().push({ kind: 'workflow-started', id: 'w1', runId: null, name: '조사', description: '' })
  agent().push({
    kind: 'workflow-progress',
    id: 'w1',
    agentIds: ['a1'],
    phases: [{ title: '하나' }],
    agents: [
      { label: '끝난 일', phase: 0, state: 'done', model: null },
      { label: '하던 일', phase: 0, state: 'running', model: null },
    ],
  })
  agent().answer('맡겼어요')
  await settle()
  // A turn of the person does not hide the origin of background work that still runs.
  session.send('고마워')
  // The new message is the person's own, but the work begun for the network message still runs in
  // the same child. The stricter origin holds until that work has ended.
  expect(session.origin).toBe(true)
  expect(session.networkAgents.get('a1')).toBe(true)
  expect(session.view().subagents).toMatchObject([{ id: 's1', status: 'running' }])

  agent().push({ kind: 'subagent-ended', id: 's1', status: 'done' })
  agent().end()
  await settle()
  // Only work that was still running becomes stopped. The sub-agent and the workflow agent that
  // had finished before keep `done`.
  expect(session.view()).toMatchObject({
    subagents: [{ status: 'done' }],
    workflows: [{ status: 'stopped', agents: [{ state: 'done' }, { state: 'stopped' }] }],
  })
  session.send('다시')
  expect(session.origin).toBe(false)
})

test('the view tells a new context size only when it moved by a thousand', async () => {
  const { session, agent, settle, of } = await working()
  const changes = async (tokens: number) => {
    const before = of('session.changed').length
    agent().push({ kind: 'context', tokens })
    await settle()
    return of('session.changed').length - before
  }
  // 5999 is only 999 above 5000 and causes no event. 6999 is at least 1000 above both earlier
  // values, so it does.
  expect([await changes(5000), await changes(5999), await changes(6999)]).toEqual([1, 0, 1])
  expect(session.view().contextTokens).toBe(6999)
})

test('the to-do list is the one that the agent program keeps, else what its changes make of it', async () => {
  const kept = [{ id: '1', subject: '읽기', status: 'pending' as const }]
  // `readTodos` reads this variable at each call, so setting it to null later acts like a program
  // that stores no list.
  let stored: typeof kept | null = kept
  const { session, agent, settle, of } = await working({ readTodos: async () => stored })
  expect(session.todos).toEqual(kept)
  agent().push({ kind: 'todos', op: { type: 'update', id: '1', status: 'completed' } })
  await settle()
  expect(session.todos).toEqual(kept)
  stored = null
  agent().push({ kind: 'todos', op: { type: 'create', id: '2', subject: '쓰기' } })
  agent().push({ kind: 'todos', op: { type: 'delete', id: '1' } })
  await settle()
  expect(session.todos).toEqual([{ id: '2', subject: '쓰기', status: 'pending' }])
  // The three events are the first stored list, the created item and the deleted one. The update
  // caused none, because the stored list won and had not changed.
  expect(of('session.todos')).toHaveLength(3)
})

test('an activity costs no reading of the database', async () => {
  const { session, agent, settle, db, of } = await working()
  // With the database closed, a query would throw, so the 300 events below pass only if handling
  // them makes none.
  db.close()
  for (let i = 0; i < 300; i++)
    agent().push({ kind: 'activity', text: `${i}`, tool: { name: 'Read', input: {} } })
  await settle()
  expect(of('turn.activity')).toHaveLength(300)
  // The pages get an event for each activity, but the turn keeps no more than 200 steps, which
  // bounds its memory.
  expect(session.turn?.steps).toHaveLength(200)
})
