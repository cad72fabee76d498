/*
 * Tests the short AI jobs around a conversation through the engine's own calls: judging a message,
 * writing a brief and answering a side question, as well as the switches for the modes. `setUp`
 * joins scripted agents, a fake clock and prepared job answers, so a test decides when an agent
 * replies and when time passes. Each test opens its own engine on its own folder.
 */
import { realpathSync } from 'node:fs'
import type { EngineEvent } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import { NO_AGENT_JOBS } from '../../../testing/no-agent-jobs'
import { openEngine } from '../../../testing/open-engine'
import { ScriptedAgent } from '../../../testing/scripted-agent'
import { tempFolder } from '../../../testing/temp-db'

/** An engine whose agents and single questions are answered by the test. */
const setUp = async () => {
  // Resolves symbolic links, which temporary folders lie behind on macOS. Tests also use this path
  // as a project folder.
  const dataDir = realpathSync(tempFolder())
  const clock = new FakeClock()
  const agents: ScriptedAgent[] = []
  const events: EngineEvent[] = []
  const asides: string[] = []
  // Does nothing until a side question arrives; then `askSide` replaces it with the resolver of
  // the newest question.
  let answerAside = (_: string) => {}
  const engine = openEngine(dataDir, {
    clock,
    startChild: () => {
      agents.push(new ScriptedAgent())
      return agents.at(-1) as ScriptedAgent
    },
    agentJobs: {
      ...NO_AGENT_JOBS,
      // Only a text with this word turns the code mode on, so '버그를 고쳐 줘' does.
      judgeCode: async ({ text }) => ({ ok: true, on: text.includes('버그') }),
      // Builds the brief from its input, so a test can see what arrived: project '가게' and last
      // message '고쳤어요' give '가게: 고쳤어요'.
      writeBrief: async ({ input }) => {
        const last = input.messages.at(-1)?.text ?? ''
        return { ok: true, done: `${input.project}: ${last}`, next: '', needsMe: false }
      },
      askSide: ({ question, resume }) => {
        // Records the resumed session too, which shows whose conversation the question is about.
        asides.push(`${resume}: ${question}`)
        return new Promise((resolve) => {
          answerAside = (text) => resolve({ ok: true, text })
        })
      },
    },
  })
  engine.onEvent((event) => events.push(event))
  await engine.start()
  // The returned `answerAside` looks the variable up at each call. Passing the variable itself
  // would hand out the empty first function.
  return {
    dataDir,
    events,
    asides,
    ...{ clock, call: engine.call, answerAside: (text: string) => answerAside(text) },
    /** Lets the latest agent answer its last message. */
    answer: async (text: string) => {
      // Needs an agent that has already been started, so a test must send a message first.
      const agent = agents.at(-1) as ScriptedAgent
      const id = agent.sent.at(-1)?.id ?? ''
      // The answer belongs to the message last sent, so that message is picked up first. The
      // session id given here is what a later side question resumes.
      agent.push(
        { kind: 'running' },
        { kind: 'picked-up', id },
        { kind: 'init', providerSessionId: 'agent-1' },
      )
      agent.answer(text)
      await clock.advance(0)
    },
  }
}

test('a first message is judged, and a while after the answer the conversation has its brief', async () => {
  const { dataDir, clock, call, answer, events } = await setUp()
  const { project } = await call('project.add', { dir: dataDir, name: '가게' })
  const { key } = (await call('session.create', { projectId: project.id })).session
  await call('session.send', { key, text: '버그를 고쳐 줘' })
  await clock.advance(0)
  await answer('고쳤어요')
  const view = async () => (await call('session.list', { projectId: project.id })).sessions[0]
  expect(await view()).toMatchObject({ codeMode: { on: true, auto: 'judged' }, brief: null })

  // The brief is still null until this step. The expected time is read after the advance, because
  // the brief carries the moment at which it was written.
  await clock.advance(4000)
  const brief = { done: '가게: 고쳤어요', next: '', needsMe: false, at: clock.now() }
  expect((await view())?.brief).toEqual(brief)
  expect(events.at(-1)).toMatchObject({ type: 'session.changed', session: { brief } })
  await expect(call('session.brief', { key: 'project:none' })).rejects.toThrow('대화를 찾을 수 없어요')
})

test('a side question is about the conversation, and is gone when that begins anew', async () => {
  const { clock, call, answer, asides, answerAside, events } = await setUp()
  const { key } = await call('zun.history', {})
  await expect(call('session.side', { key, question: '뭐 해?' })).rejects.toThrow(
    '아직 물어볼 대화 내용이 없어요',
  )
  await call('zun.send', { text: '안녕' })
  await answer('안녕하세요')
  // The call returns its item while the answer is still open: nothing has resolved the question
  // yet.
  const { item } = await call('session.side', { key, question: '뭐 해?' })
  expect(asides).toEqual(['agent-1: 뭐 해?'])
  expect(await call('session.sides', { key })).toEqual({ items: [item], ready: true })

  expect(await call('zun.new', {})).toEqual({ ok: true })
  // Counted after the new start, so that its own events do not matter. The late answer must then
  // add none.
  const before = events.length
  answerAside('늦은 답')
  await clock.advance(0)
  expect(await call('session.sides', { key })).toEqual({ items: [], ready: false })
  expect(events).toHaveLength(before)
})

test('removing the assistant’s conversation, which itself stays, forgets its side questions', async () => {
  const { call, answer } = await setUp()
  const { key } = await call('zun.history', {})
  await call('zun.send', { text: '안녕' })
  await answer('안녕하세요')
  await call('session.side', { key, question: '뭐 해?' })
  await call('session.remove', { key })
  // Unlike after `zun.new`, the conversation can still be asked about, so `ready` stays true while
  // the list is empty.
  expect(await call('session.sides', { key })).toEqual({ items: [], ready: true })
})

test('the modes are set by word or by switch, and an unknown word changes nothing', async () => {
  const { dataDir, call } = await setUp()
  const { project } = await call('project.add', { dir: dataDir })
  const { key } = (await call('session.create', { projectId: project.id })).session
  // The cast gets the unknown word past the type check, so that the engine itself has to refuse
  // it.
  for (const method of ['session.setWorkflowSetting', 'session.setCodeSetting'] as const) {
    await expect(call(method, { key, setting: 'maybe' as 'on' })).rejects.toThrow(
      /^unknown (workflow|code) setting$/,
    )
  }
  await call('session.setWorkflowMode', { key, on: true })
  await call('session.setCodeMode', { key, on: false })
  // The last reply shows all three values together, so it also proves that no call undid an
  // earlier one.
  const { session } = await call('session.setBeta', { key, on: true })
  expect(session).toMatchObject({ workflowSetting: 'on', codeSetting: 'off', beta: { on: true } })
})
