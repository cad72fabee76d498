/*
 * Runs conversations against a fake agent, judge and clock to check when code mode is decided and
 * when it can no longer change. `openJudged` holds each judge's answer back until the test calls
 * `judge`, so the state in between can be inspected. Several tests open a second session on the
 * same database to see what was stored. The last test covers the beta flag, which is also chosen
 * before the start.
 */
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../../testing/session-fixture'
import type { CodeAnswer, CodeQuestion } from '../../agent-jobs'

/**
 * The longest wait for the judge: after 4999 ms nothing has started, and one more millisecond
 * starts the agent.
 */
const JUDGE_MS = 5000

/** A new conversation with code mode "auto", whose judge is answered by the test. */
const openJudged = (setup: Parameters<typeof openSession>[0] = {}) => {
  const asked: CodeQuestion[] = []
  const answers: ((answer: CodeAnswer) => void)[] = []
  // `setup` is spread last, so a test can replace the judge, even with `undefined`.
  const opened = openSession({
    judgeCode: (question) => {
      asked.push(question)
      return new Promise((resolve) => answers.push(resolve))
    },
    ...setup,
  })
  const { session, settle } = opened
  return {
    ...opened,
    asked,
    // Answers the latest open question and does nothing if there is none. `settle` then lets the
    // session act on the answer before the test looks at it.
    judge: async (answer: CodeAnswer) => {
      answers.pop()?.(answer)
      await settle()
    },
    mode: () => {
      const { on, locked, auto } = session.view().codeMode
      return { on, locked, auto }
    },
  }
}

test('the first message decides, and the agent begins with it', async () => {
  const { session, db, cwd, asked, judge, mode, started, agent, transcript } = openJudged()
  expect(mode()).toEqual({ on: false, locked: false, auto: undefined })
  session.send('버그를 고쳐 줘', { aiNote: '[메모] ' })
  session.send('빨리', { now: true })
  // The judge gets the person's words without the `aiNote`, which the agent does receive below.
  // The second message raises no question of its own and, even with `now`, does not start the
  // agent early.
  expect(asked).toEqual([{ text: '버그를 고쳐 줘', cwd, accountDir: '/login' }])
  expect([started.length, session.phase, mode()]).toEqual([
    0,
    'starting',
    { on: false, locked: true, auto: 'judging' },
  ])
  expect(() => session.setCodeSetting('off')).toThrow('코드 모드는 대화를 시작하기 전에만 바꿀 수 있어요')

  await judge({ ok: true, on: true })
  expect(started).toMatchObject([{ codeMode: true }])
  expect(agent().sent.map(({ text }) => text)).toEqual(['[메모] 버그를 고쳐 줘'])
  expect(transcript()).toEqual(['user: 버그를 고쳐 줘', 'user: 빨리 …'])
  // Opened again from the same database, the conversation still knows the decision.
  expect(openSession({ db, cwd }).session.view().codeMode).toMatchObject({ on: true, auto: 'judged' })
})

test('a judge that fails or takes too long keeps nobody waiting', async () => {
  for (const fail of ['error', 'time']) {
    const { session, clock, judge, mode, started } = openJudged()
    session.send('안녕')
    if (fail === 'error') await judge({ ok: false, error: 'not json' })
    else {
      await clock.advance(JUDGE_MS - 1)
      expect(started).toHaveLength(0)
      await clock.advance(1)
      // The question is still open here, so this answer reaches a session that has already begun;
      // the result must stay 'failed'.
      await judge({ ok: true, on: true }) // too late
    }
    expect(started).toHaveLength(1)
    expect(mode()).toEqual({ on: false, locked: true, auto: 'failed' })
  }
})

test('stopped while it is judged, the message is taken back, and the next one is judged', async () => {
  const { session, asked, judge, started, transcript, clock, of } = openJudged()
  session.send('버그')
  expect(await session.interrupt(true)).toEqual(['버그'])
  // The answer comes after the stop and must not start an agent for a message that was taken back.
  await judge({ ok: true, on: true })
  expect([started.length, transcript(), session.phase]).toEqual([0, [], 'idle'])
  expect(of('turn.ended')).toMatchObject([{ status: 'interrupted' }])

  session.send('안녕')
  expect(asked.at(-1)?.text).toBe('안녕')
  // The second question is still unanswered here, so closing has to clear the judge's time limit
  // too.
  await session.close()
  expect(clock.waiting).toBe(0)
})

// Each row holds the expected `auto` value, the changes to the fixture and the options of the
// first message. In all of them the agent starts at once, with no answer from a judge.
test.each([
  ['old-cli', { codeModeBlocked: () => '너무 오래된 프로그램' }, {}],
  ['failed', { judgeCode: undefined }, {}],
  ['not-person', {}, { network: 'own' }],
  ['not-person', {}, { tag: 'automation' }],
  ['restarted', {}, { resume: true }],
] as const)('without a judgement it begins without code mode: %s', (why, setup, options) => {
  const { session, started, mode } = openJudged(setup)
  session.send('버그', options)
  expect([started.length, mode()]).toEqual([1, { on: false, locked: true, auto: why }])
})

test('an old agent program keeps the mode off, and "auto" can still be chosen', () => {
  const { session } = openJudged({ codeModeBlocked: () => '너무 오래된 프로그램' })
  // Only 'on' is refused.
  expect(() => session.setCodeSetting('on')).toThrow('너무 오래된 프로그램')
  session.setCodeSetting('off')
  session.setCodeSetting('auto')
  expect(session.view()).toMatchObject({ codeSetting: 'auto', codeMode: { blocked: '너무 오래된 프로그램' } })
})

test("after the first answer the agent's own record tells whether the mode is on", async () => {
  // One entry per turn: no record yet, a failed read, then `false`. A fourth read would find the
  // list empty and get `null`.
  const records: (boolean | null | Error)[] = [null, new Error('disk'), false]
  const { session, db, cwd, agent, settle, log } = openSession({
    transcriptCodeMode: async () => {
      const record = records.shift() ?? null
      if (record instanceof Error) throw record
      return record
    },
  })
  session.setCodeSetting('on')
  const active = []
  for (let turn = 0; turn < 4; turn++) {
    session.send('버그')
    takeUp(agent())
    agent().answer('고쳤어요')
    await settle()
    active.push(session.view().codeMode.active)
  }
  // The failed read is logged and leaves the value at `null`. Once `false` is known, the fourth
  // turn does not reset it.
  expect(active).toEqual([null, null, false, false])
  expect(log).toContain('code.mode-read-failed')
  expect(openSession({ db, cwd }).session.view().codeMode.active).toBe(false)
})

test('beta is chosen before a project conversation begins', () => {
  const { session, db, cwd } = openSession()
  session.setBeta(true)
  session.send('안녕')
  expect(() => session.setBeta(false)).toThrow('베타는 대화를 시작하기 전에만 바꿀 수 있어요')
  expect(openSession({ db, cwd }).session.view().beta).toEqual({ on: true, locked: false })
  expect(() => openSession({ kind: 'zun' }).session.setBeta(true)).toThrow('베타는 프로젝트 대화에서만')

  // The inserted row alone makes this conversation a coordinator's thread, so its beta flag is
  // locked and its AI cannot be chosen although no message was sent.
  const { session: thread, db: own } = openSession()
  own
    .prepare(
      `INSERT INTO coordinator_threads (id, session_key, project_id, title, created_at) VALUES ('t', ?, 'p', '', 0)`,
    )
    .run(thread.key)
  expect(thread.view()).toMatchObject({ beta: { on: false, locked: true } })
  expect(thread.view().provider).toBeUndefined()
  expect(() => thread.setProvider('codex')).toThrow('이 대화에서는 AI를 고를 수 없어요')
})
