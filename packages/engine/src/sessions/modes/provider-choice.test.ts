/*
 * Drives a conversation through changes of AI and model and checks when they are refused, stored
 * and passed on. The tests play the agent's part themselves: `takeUp` and `answer` move a turn
 * along, and `settle` lets pending work finish before the next check. A second session opened on
 * the same `db` and `cwd` shows what has been stored.
 */
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../../testing/session-fixture'

test('another AI can be chosen until one has begun, and starts with modes of its own', async () => {
  const { session, db, cwd, of, settle, agent } = openSession()
  const modes = () => {
    const { workflowSetting, codeSetting, provider } = session.view()
    return [provider?.id, workflowSetting, codeSetting]
  }
  expect(modes()).toEqual(['claude', 'auto', 'auto'])
  session.setProvider('codex')
  // The repeated id returns early in `setProvider`, so the two calls emit one change event.
  session.setProvider('codex')
  expect(modes()).toEqual(['codex', 'off', 'off'])
  expect(of('session.changed')).toHaveLength(1)
  expect(openSession({ db, cwd }).session.view()).toEqual(session.view())

  session.setProvider('claude')
  expect(modes()).toEqual(['claude', 'auto', 'auto'])
  session.send('안녕')
  expect(() => session.setProvider('gemini')).toThrow('이 대화는 이미 시작해서 AI를 바꿀 수 없어요')
  takeUp(agent())
  await settle()
  agent().end()
  await settle()
  expect(() => session.setProvider('gemini')).toThrow('이 대화는 이미 시작해서 AI를 바꿀 수 없어요')
  expect(session.view().provider).toMatchObject({ id: 'claude', locked: true })
})

test('after an AI without a login has failed, another one takes up the question', async () => {
  const { session, agent, agents, settle } = openSession()
  const ends = async (text: string, ok: boolean) => {
    takeUp(agent())
    agent().answer(text, ok ? {} : { ok, error: 'authentication_failed' })
    await settle()
  }
  session.send('매출 정리해 줘')
  await ends('', false)
  // Having begun is enough to lock code mode, but the provider opens again when the login failed
  // and no answer is stored.
  expect(session.view()).toMatchObject({ provider: { locked: false }, codeMode: { locked: true } })
  session.setProvider('codex')
  session.send('다시 해 줘')
  // `setProvider` kept the unanswered question as missed, so the new agent gets it ahead of the
  // new message, in one text.
  expect(agents[1]?.sent[0]?.text).toMatch(/매출 정리해 줘\n.*다시 해 줘$/s)
  await ends('정리했어요', true)
  await session.close()
  expect(session.view().provider).toMatchObject({ id: 'codex', locked: true })
})

test('what a teammate had asked of an AI without a login reaches no other one as words of the person', async () => {
  const { session, agent, settle } = openSession()
  session.receive('배포해 줘', '동료')
  takeUp(agent())
  agent().answer('', { ok: false, error: 'authentication_failed' })
  await settle()
  // One origin other than the person is enough for `setProvider` to leave the question behind.
  session.setProvider('codex')
  session.send('안녕')
  expect(agent().sent[0]?.text).toBe('안녕')
})

test('the model of a Gemini conversation changes at any time, for the agent at work too', async () => {
  const { session, db, cwd, started, agent } = openSession()
  expect(() => session.setModel('gemini-3-pro')).toThrow('이 대화에서는 AI를 고를 수 없어요')
  session.setProvider('gemini')
  session.setModel('gemini-3-pro')
  session.send('안녕')
  expect(started[0]).toMatchObject({ model: 'gemini-3-pro' })

  const told: (string | null)[] = []
  Object.assign(agent(), { setModel: (model: string | null) => told.push(model) })
  session.setModel(null)
  // The model is already null here, so the agent is told once.
  session.setModel(null)
  expect(told).toEqual([null])
  expect(openSession({ db, cwd }).session.view().provider).toMatchObject({ id: 'gemini', model: null })
})

test('the assistant stays with Claude', () => {
  const { session } = openSession({ kind: 'zun' })
  expect(() => session.setProvider('codex')).toThrow('이 대화에서는 AI를 고를 수 없어요(Claude 고정)')
})
