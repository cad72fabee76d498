/*
 * Runs the whole engine on temporary data folders, with a fake clock and scripted agents in place
 * of real ones. `run` starts one engine and records its events, its notices and the agents it
 * launches. A test sends requests through `call`, plays the agent's side on the object from
 * `latest`, and awaits `settle` before it looks at the outcome. Calling `run` twice on one folder,
 * with a stop between, plays a restart of the application.
 */
import { existsSync, realpathSync, rmSync } from 'node:fs'
import path from 'node:path'
import type { EngineEvent, MethodName } from '@pelmoria/contract'
import { expect, onTestFinished, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { NO_AGENT_JOBS } from '../../testing/no-agent-jobs'
import { ScriptedAgent } from '../../testing/scripted-agent'
import { tempFolder } from '../../testing/temp-db'
import type { AgentChildOptions } from '../agents'
import { openDb } from '../core'
import { createEngine } from './create-engine'
import { pcIdFor } from './pc-id'

/** One run of the application on a data folder. The test plays its agents. */
const run = async (dataDir: string) => {
  const clock = new FakeClock()
  const agents: { agent: ScriptedAgent; options: AgentChildOptions }[] = []
  const events: EngineEvent[] = []
  const notices: { title: string; body: string; before: number }[] = []
  const engine = createEngine({
    dataDir,
    pcId: pcIdFor(dataDir),
    deps: {
      clock,
      zunDir: path.join(dataDir, 'assistant'),
      userConfigDir: path.join(dataDir, 'login'),
      // `before` is the number of events heard so far, which is also the index that the next event
      // will get in `events`.
      waiting: ({ title, body }) => notices.push({ title, body, before: events.length }),
      agentJobs: NO_AGENT_JOBS,
      startChild: (options) => {
        const agent = new ScriptedAgent()
        agents.push({ agent, options })
        return agent
      },
    },
  })
  // Registered before the start, so the engine is also stopped if the start or a later check
  // fails.
  onTestFinished(() => engine.stop())
  // Listens before the start, so events sent while the engine starts are recorded too.
  engine.onEvent((event) => events.push(event))
  await engine.start()
  return {
    engine,
    events,
    notices,
    call: engine.call,
    // Advances the fake clock by zero, so the tests can wait for work under way without letting
    // time pass.
    settle: () => clock.advance(0),
    /** The latest agent, with the options it was started with. */
    latest: () => agents.at(-1) as (typeof agents)[number],
  }
}

/** Reports that the agent has started to work on its latest message. */
const takeUp = (agent: ScriptedAgent) =>
  agent.push(
    { kind: 'running' },
    { kind: 'picked-up', id: agent.sent.at(-1)?.id ?? '' },
    { kind: 'init', providerSessionId: 'agent-session' },
  )

test('a conversation works, asks for consent, is cut short and goes on after the next start', async () => {
  const dataDir = tempFolder()
  // The temporary folder may lie behind a symbolic link, as on macOS. The checks below compare
  // `dir` with the paths that the engine reports, so it must be the resolved path.
  const dir = realpathSync(tempFolder())
  const first = await run(dataDir)
  await first.call('approval.setMode', { mode: 'ask' })
  const { project } = await first.call('project.add', { dir, name: '가게' })
  const { session } = await first.call('session.create', { projectId: project.id })
  const { key } = session
  // Kept to compare after the restart: the work in the project must leave the assistant's own
  // history as it was.
  const assistant = await first.call('zun.history', {})

  await first.call('session.send', { key, text: '메뉴를 써 줘' })
  const { agent, options } = first.latest()
  expect(options).toMatchObject({ cwd: dir, accountDir: path.join(dataDir, 'login') })
  expect(options.mcpServers).toHaveProperty(['pelmoria-projects'])
  expect(agent.sent.map(({ text }) => text)).toEqual(['메뉴를 써 줘'])
  takeUp(agent)

  const input = { command: 'rm -rf menu' }
  // Not awaited here, since the promise settles only after `approval.decide` below. Awaiting it
  // now would block the test.
  const decision = options.canUseTool('Bash', input)
  await first.settle()
  const { approvals, phase } = await first.call('session.history', { key })
  expect(phase).toBe('running')
  expect(approvals).toMatchObject([{ tool: 'Bash', input, status: 'pending' }])
  const id = approvals[0]?.id ?? ''
  expect(await first.call('approval.decide', { id, decision: 'decline' })).toEqual({ ok: true })
  expect(await decision).toMatchObject({ behavior: 'deny' })

  // The agent has not answered the first message yet, so this one has to wait. It survives the
  // restart and reaches the next agent as its second message.
  await first.call('session.send', { key, text: '그리고 가격도' })
  void options.canUseTool('Bash', input) // a killed agent leaves its card open
  await first.settle()
  await first.engine.stop()
  expect(agent.closed).toBe(true)

  const second = await run(dataDir)
  expect((await second.call('session.history', { key })).approvals).toEqual([])
  const resumed = second.latest()
  // The id that `takeUp` reported in the first run must have been stored, since the new agent
  // resumes with it.
  expect(resumed.options).toMatchObject({ cwd: dir, resume: 'agent-session' })
  expect(resumed.agent.sent[0]?.text).toContain('이어서 해 줘')
  takeUp(resumed.agent)
  resumed.agent.answer('메뉴를 다 썼어요')
  await second.settle()
  // The waiting message goes out only after the answer has ended the resumed turn, so it is
  // `sent[1]`, behind the request to go on at `sent[0]`.
  expect(resumed.agent.sent[1]?.text).toBe('그리고 가격도')
  resumed.agent.answer('가격도 썼어요')
  await second.settle()

  expect((await second.call('session.history', { key })).messages.map(({ text }) => text)).toEqual([
    '메뉴를 써 줘',
    '이어서 해 줘',
    '메뉴를 다 썼어요',
    '그리고 가격도',
    '가격도 썼어요',
  ])
  expect(await second.call('zun.history', {})).toEqual(assistant)
  const { projects } = await second.call('project.list', {})
  expect(projects).toMatchObject([{ name: '가게', dir, missing: false }])
  expect((await second.call('session.list', { projectId: project.id })).sessions).toMatchObject([
    { key, title: '메뉴를 써 줘', phase: 'idle' },
  ])
  // Counts the second run only: one turn for each of the two answers.
  expect(second.events.filter(({ type }) => type === 'turn.ended')).toHaveLength(2)
})

test('the assistant gets its folder back when the person has cleared it away', async () => {
  const { call, latest, settle } = await run(tempFolder())
  await call('zun.send', { text: '안녕' })
  const { cwd } = latest().options
  // Ends the agent before its folder is deleted, so that no agent is at work there when the next
  // message comes.
  latest().agent.end()
  await settle()
  rmSync(cwd, { recursive: true })
  await call('zun.send', { text: '다시' })
  expect(existsSync(cwd)).toBe(true)
})

test('who is elsewhere is told of an approval first, and a small display shows it', async () => {
  const { call, events, notices, latest, settle } = await run(tempFolder())
  await call('approval.setMode', { mode: 'ask' })
  await call('zun.send', { text: '안녕' })
  void latest().options.canUseTool('Bash', { command: 'rm -rf menu' })
  await settle()
  // If the request is event 7, the notice must have `before: 7`: events 0 to 6 had been heard, and
  // the request had not.
  const at = events.findIndex(({ type }) => type === 'approval.requested')
  expect(notices).toEqual([{ title: '타모', body: '승인이 필요해요', before: at }])
  expect(events.slice(at).map(({ type }) => type)).toContain('glass.changed')
  expect(await call('glass.state', { tier: 'mono' })).toMatchObject({
    status: { line: '일하는 중 1 · 기다림 1' },
    cards: [{ where: '타모', what: '승인이 필요해요' }],
  })
  await expect(call('glass.state', { tier: 'watch' as never })).rejects.toThrow('unknown glass tier: watch')
})

test('what is no method fails by its name, and so does what a method refuses', async () => {
  const { call } = await run(tempFolder())
  // Every plain object inherits `toString`, so a lookup that accepts inherited names would find a
  // function here instead of failing.
  await expect(call('toString' as MethodName, {} as never)).rejects.toThrow('unknown method: toString')
  await expect(call('session.history', { key: 'project:gone' })).rejects.toThrow('대화를 찾을 수 없어요')
  await expect(call('session.create', { projectId: 'gone' })).rejects.toThrow('프로젝트를 찾을 수 없어요')
  await expect(call('approval.setMode', { mode: 'never' as never })).rejects.toThrow('unknown approval mode')
})

test('an agent that cannot be ended keeps neither the database open nor the end quiet', async () => {
  const dataDir = tempFolder()
  const { engine, call, events, latest } = await run(dataDir)
  await call('zun.send', { text: '안녕' })
  const { agent } = latest()
  // Makes the engine's own stop fail at this agent. The error must still reach the caller of
  // `stop`.
  agent.close = () => Promise.reject(new Error('the agent hangs'))

  await expect(engine.stop()).rejects.toThrow('the agent hangs')

  const heard = events.length
  // The agent ends only after the engine has stopped. `setImmediate` gives late callbacks a chance
  // to run, and none of them may send another event.
  agent.end()
  await new Promise(setImmediate)
  expect(events).toHaveLength(heard)
  const db = openDb(path.join(dataDir, 'engine.db'))
  // The highest `rowid` is the row written last, so the stop was recorded although the agent could
  // not be closed.
  expect(db.prepare('SELECT kind FROM events ORDER BY rowid DESC').pluck().get()).toBe('engine.stop')
  db.close()
})
