import { expect, onTestFinished, test, vi } from 'vitest'
import { type AgentChildOptions, type AgentHandle, startChild } from '../agents'
import { claudeProgram } from '../testing/claude-program'
import { startModelServer } from '../testing/model-server'
import { tempFolder } from '../testing/temp-db'
import { openSession } from './session-fixture'

// The conversation with the real agent program, for what only its timing shows.

test('stop works in every moment, and a restart goes on where the agent was', {
  timeout: 30_000,
}, async () => {
  const folder = tempFolder()
  const model = await startModelServer({
    'remember 7': ['I will.'],
    'talk long': [['And so ', { pause: 60_000 }, 'on.']],
    이어서: ['Going on.'],
  })
  const children: AgentHandle[] = []
  const start = (options: AgentChildOptions) => {
    const child = startChild(
      { ...options, accountDir: `${folder}/login`, env: model.claudeEnv(folder) },
      { toolSummary: (tool) => tool, claudePath: claudeProgram(), claudeVersion: '2.1.358' },
    )
    children.push(child)
    return child
  }
  onTestFinished(async () => {
    await Promise.all(children.map((child) => child.close()))
    await model.close()
  })
  const rest = (session: { phase: string; busy: boolean }) =>
    vi.waitFor(() => expect(session).toMatchObject({ phase: 'idle', busy: false }), 10_000)

  const { session, db, cwd } = openSession({ startChild: start })
  session.send('remember 7')
  await rest(session)
  // A stop right after the message often finds the program before it has begun.
  for (let i = 0; i < 15; i++) {
    session.send('talk long')
    await session.interrupt()
    await rest(session)
  }
  session.send('talk long')
  const untaken = db.prepare('SELECT count(*) FROM held_messages').pluck()
  await vi.waitFor(() => expect(untaken.get()).toBe(0))
  await session.close()

  const next = openSession({ startChild: start, db, cwd })
  expect(next.session.resumeAfterRestart(0)).toBe(true)
  await rest(next.session)
  expect(next.transcript().slice(-3)).toEqual([
    'user: talk long',
    'user: 이어서 해 줘',
    'assistant: Going on.',
  ])
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toContain('remember 7')
})
