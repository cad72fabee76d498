/*
 * Drives a session with scripted agent events and checks how messages sent during a running turn
 * are answered, resent or dropped. Each test sends messages through the fixture, pushes events or
 * ends the agent, and waits with `settle` before it looks at the outcome. The transcript shows
 * what was posted, while the texts in `sent` show what reached an agent, so a message that is
 * delivered twice is noticed even if it is posted once.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../../testing/session-fixture'
import type { AgentEvent, AgentResult } from '../../agents'

/**
 * An empty text makes a failed result without a login error, so `result('')` leads to the
 * stopped-midway note, or just ends a turn that was interrupted. With `answers` empty, the result
 * counts for the running turn unless `more` sets `ownTurn`.
 */
const result = (text: string, more: Partial<AgentResult> = {}): AgentEvent => ({
  kind: 'result',
  ok: text !== '',
  text,
  error: null,
  resetsAt: null,
  answers: [],
  ...more,
})
const running: AgentEvent = { kind: 'running' }
const init: AgentEvent = { kind: 'init', providerSessionId: 'record' }
const idle: AgentEvent = { kind: 'idle' }
const FAILED = 'system: AI가 도중에 멈췄어요 · 다시 시켜 주세요'

// The events are those of Claude Code 2.1.165, which reports neither the messages it picks up nor those it answers.
test.each<{ name: string; stop?: true; events: AgentEvent[]; lines: string[]; sent?: string[] }>([
  {
    name: 'answers both in turn',
    events: [result('1'), init, result('2'), idle],
    lines: ['assistant: 1', 'user: B', 'assistant: 2'],
  },
  { name: 'answers both at once', events: [result('1과 2'), idle], lines: ['assistant: 1과 2', 'user: B'] },
  {
    name: 'reports on its own work as well',
    events: [result('1'), init, result('2'), init, result('보고', { ownTurn: true }), idle],
    lines: ['assistant: 1', 'user: B', 'assistant: 2', 'assistant: 보고'],
  },
  {
    name: 'is stopped before it has read the second',
    stop: true,
    events: [result(''), init, result('2'), idle],
    lines: ['user: B', 'assistant: 2'],
  },
  { name: 'is stopped after it has read both', stop: true, events: [result(''), idle], lines: ['user: B'] },
  {
    name: 'fails and does not come to the second',
    events: [result(''), idle, running, init, result('2'), idle],
    lines: [FAILED, 'user: B', 'assistant: 2'],
    sent: ['A', 'B', 'B'],
  },
])(
  'an older program gets a steered message and $name',
  async ({ stop, events, lines, sent = ['A', 'B'] }) => {
    const { session, agent, settle, transcript, of } = openSession()
    session.send('A')
    // Here "running" only presumes that the turn has begun, and this first "init" does not count.
    // A later "init" does, once B is left over from the turn before.
    agent().push(running, init)
    await settle()
    expect(of('turn.started')).toHaveLength(1)
    session.send('B', { now: true })
    if (stop) await session.interrupt()
    agent().push(...events)
    await settle()
    expect(session).toMatchObject({ phase: 'idle', busy: false, heldCount: 0 })
    expect(transcript()).toEqual(['user: A', ...lines])
    // B is expected twice only after a failure, because "idle" then sends the leftover message
    // again. After a stop it is dropped instead.
    expect(agent().sent.map(({ text }) => text)).toEqual(sent)
  },
)

test.each([
  { name: 'at once', before: [result('')] },
  { name: 'after it said that it runs', before: [running, init, result('')] },
  { name: 'after it came to rest', before: [running, result(''), idle] },
])('steered messages go to the next agent when the first fails and exits $name', async ({ before }) => {
  const { session, agent, agents, settle, transcript } = openSession()
  session.send('A')
  session.send('B', { now: true })
  session.send('C', { now: true })
  agent().push(...before)
  // The exit finds B left over and not begun, so its turn is restarted with a new agent.
  agent().end()
  await settle()
  expect(agents).toHaveLength(2)
  for (const answer of ['2', '3']) {
    // The id must be that of the latest send. C is sent only after B is answered, so each round
    // has to settle before the next one reads it.
    agent().push(running, { kind: 'picked-up', id: agent().sent.at(-1)?.id ?? '' })
    agent().answer(answer)
    await settle()
  }
  // The agent gets the first message again, together with the last one.
  expect(agent().sent.map(({ text }) => text)).toEqual(['B', expect.stringMatching(/\nA\n.*\n\nC$/s)])
  expect(transcript()).toEqual(['user: A', FAILED, 'user: B', 'assistant: 2', 'user: C', 'assistant: 3'])
})

test('agents that keep dying are not started for ever', async () => {
  const { session, agent, agents, settle } = openSession()
  session.send('A')
  session.send('B', { now: true })
  agent().push(result(''))
  // The first end brings one replacement for the unread B; the later ends must not add a third
  // agent.
  for (let i = 0; i < 3; i++) {
    agent().end()
    await settle()
  }
  expect(agents).toHaveLength(2)
  expect(session).toMatchObject({ phase: 'idle', busy: false })
})
