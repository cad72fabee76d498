/*
 * Checks how the person and the agent change the workflow mode, and what remains when the agent
 * program refuses a change. The tests replace `setWorkflowMode` on the running agent to record
 * calls, reject them at a chosen moment or accept them. They then compare the view, the stored
 * state and the replies of `agentModes`.
 */
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../../testing/session-fixture'

const states = (session: ReturnType<typeof openSession>['session']) => {
  const { workflowSetting, workflowMode } = session.view()
  return `${workflowSetting} ${workflowMode}`
}

test('the person sets the mode at any time, and the agent at work is told', async () => {
  const { session, db, cwd, agent, started } = openSession()
  expect(states(session)).toBe('auto false')
  await session.setWorkflowSetting('on')
  session.send('큰 일')
  expect(started[0]).toMatchObject({ workflowMode: true })

  const told: boolean[] = []
  Object.assign(agent(), { setWorkflowMode: async (on: boolean) => told.push(on) })
  await session.setWorkflowSetting('auto')
  await session.setWorkflowSetting('off')
  await session.setWorkflowSetting('on')
  // From 'on', 'auto' clears the agent's own choice and sends false; 'off' leaves the mode at
  // false and sends nothing; 'on' sends true.
  expect(told).toEqual([false, true])
  expect(states(openSession({ db, cwd }).session)).toBe('on true')
})

test('what the agent program refuses is not shown as set, unless the person has changed it again', async () => {
  const { session, db, cwd, agent, settle } = openSession()
  session.send('큰 일')
  let refuse = (_: Error) => {}
  const setWorkflowMode = () => new Promise<void>((_, reject) => (refuse = reject))
  Object.assign(agent(), { setWorkflowMode })

  // Not awaited, because the call stays pending until `refuse` rejects it. The agent must have
  // been called by then, or `refuse` would still be the empty function.
  const refused = session.setWorkflowSetting('on')
  refuse(new Error('no'))
  await expect(refused).rejects.toThrow('workflow mode refused by Claude Code')
  expect(states(session)).toBe('auto false')
  expect(states(openSession({ db, cwd }).session)).toBe('auto false')

  // The agent ends while its reply is open, so the rejection no longer concerns the current child
  // and the new setting is kept.
  const late = session.setWorkflowSetting('on')
  agent().end()
  await settle()
  refuse(new Error('gone'))
  await late
  expect(states(session)).toBe('on true') // the next agent starts with the mode
})

test('under "auto" the agent turns the mode on and off in turns of the person', async () => {
  let refusal: string | null = null
  const { session, agent, settle } = openSession()
  // Any other tool name is refused, so the calls below succeed only if the check uses this exact
  // name.
  session.check.refuseTool = (tool) =>
    tool === 'mcp__pelmoria-modes__session_modes' ? refusal : 'another tool'
  session.send('큰 일')
  takeUp(agent())
  await settle()
  // Replies are compared as strings, so the key order matters.
  const state = (workflowMode: object) =>
    JSON.stringify({
      workflowMode,
      codeMode: { setting: 'auto', on: false, shown: '자동·꺼짐', running: false, aiMayChange: false },
    })
  const auto = (on: boolean) => state({ setting: 'auto', on, aiMayChange: true })

  expect(await session.agentModes({})).toEqual({ ok: true, text: auto(false) })
  expect(await session.agentModes({ workflowMode: true, codeMode: false })).toEqual({
    ok: true,
    text: auto(true),
  })
  expect(states(session)).toBe('auto true')
  expect(await session.agentModes({ workflowMode: 'yes', codeMode: true })).toEqual({
    ok: false,
    text: expect.stringMatching(/^코드 모드는 .*\nworkflowMode는 true나 false예요\n\{/),
  })
  Object.assign(agent(), { setWorkflowMode: () => Promise.reject(new Error('no')) })
  expect(await session.agentModes({ workflowMode: false })).toEqual({
    ok: false,
    text: `Claude Code가 워크플로 모드 변경을 받지 않았어요 — 그대로예요\n${auto(true)}`,
  })
  refusal = '도는 턴 밖에서는 모드를 바꿀 수 없어요'
  expect(await session.agentModes({ workflowMode: false })).toEqual({ ok: false, text: refusal })

  refusal = null
  Object.assign(agent(), { setWorkflowMode: async () => {} })
  await session.setWorkflowSetting('on')
  // Under a fixed setting only a differing value is refused: true matches 'on' and passes, false
  // does not.
  expect(await session.agentModes({ workflowMode: true })).toMatchObject({ ok: true })
  expect(await session.agentModes({ workflowMode: false })).toMatchObject({
    ok: false,
    text: expect.stringMatching(/^사람이 워크플로 모드를 '켬'으로 정했어요/),
  })
})

test('only Claude has the modes', async () => {
  const { session } = openSession()
  session.setProvider('codex')
  // The workflow setter is async and rejects, while the code setter throws at once.
  await expect(session.setWorkflowSetting('on')).rejects.toThrow('워크플로 모드은(는) Claude 대화에서만 돼요')
  expect(() => session.setCodeSetting('on')).toThrow('코드 모드은(는) Claude 대화에서만 돼요')
  expect(await session.agentModes({})).toMatchObject({ ok: false })
})
