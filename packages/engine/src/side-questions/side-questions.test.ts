import type { EngineEvent } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import type { AskedAside, SideAnswer } from '../agent-jobs'
import { type QuestionSource, SideQuestions } from './side-questions'

const SOURCE: QuestionSource = {
  key: 'zun:1',
  kind: 'zun',
  cwd: '/work',
  accountDir: '/login',
  codeMode: true,
  providerSession: 'agent-session',
}

const setUp = () => {
  const clock = new FakeClock()
  const asked: AskedAside[] = []
  const answers: ((answer: SideAnswer | Promise<never>) => void)[] = []
  const events: EngineEvent[] = []
  const sides = new SideQuestions({
    clock,
    ask: (question) => {
      asked.push(question)
      return new Promise((resolve) => answers.push(resolve))
    },
    emit: (event) => events.push(event),
    log: () => {},
  })
  return {
    sides,
    asked,
    events,
    ask: (question = '뭐 해?', source: Partial<QuestionSource> = {}) =>
      sides.ask({ ...SOURCE, ...source }, question),
    answer: async (answer: SideAnswer | Promise<never>) => {
      answers.pop()?.(answer)
      await clock.advance(0)
    },
  }
}

test('a question is answered once, out of its conversation, and the next one has to wait', async () => {
  const { sides, ask, answer, asked, events } = setUp()
  const item = ask(` ${'질'.repeat(5000)} `)
  expect(item).toMatchObject({ status: 'answering', answer: null, question: '질'.repeat(4000) })
  expect(asked).toEqual([
    { cwd: '/work', accountDir: '/login', codeMode: true, resume: 'agent-session', question: item.question },
  ])
  expect(() => ask()).toThrow('앞 곁질문에 답하는 중이에요')
  expect(ask('다른 대화', { key: 'project:1', kind: 'project' }).status).toBe('answering')
  await answer({ ok: false, error: 'timeout' })
  await answer({ ok: true, text: '코드를 고쳐요' })

  const settled = { ...item, status: 'done', answer: '코드를 고쳐요' }
  expect(sides.list('zun:1')).toEqual([settled])
  expect(sides.list('project:1')).toMatchObject([
    { status: 'failed', answer: expect.stringMatching(/^답이 너무/) },
  ])
  expect(events.filter((event) => event.type === 'side.changed' && event.item.id === item.id)).toEqual([
    { type: 'side.changed', sessionKey: 'zun:1', item },
    { type: 'side.changed', sessionKey: 'zun:1', item: settled },
  ])

  ask()
  await answer(Promise.reject(new Error('no program')))
  expect(sides.list('zun:1').at(-1)).toMatchObject({
    status: 'failed',
    answer: expect.stringMatching(/^답을 받지/),
  })
})

test.each([
  ['이 대화에서는 곁질문을 쓸 수 없어요', '뭐 해?', { kind: 'room' }],
  ['물어볼 내용을 적어 주세요', ' \n ', {}],
  ['아직 물어볼 대화 내용이 없어요', '뭐 해?', { providerSession: null }],
] as const)('refuses with "%s"', (text, question, source) => {
  expect(() => setUp().ask(question, source)).toThrow(text)
})

test('keeps the latest fifty, and none of a conversation that began anew', async () => {
  const { sides, ask, answer, events } = setUp()
  for (let n = 0; n < 51; n++) {
    ask(`${n}`)
    await answer({ ok: true, text: '네' })
  }
  expect(sides.list('zun:1').map(({ question }) => question)).toEqual(
    Array.from({ length: 50 }, (_, n) => `${n + 1}`),
  )
  ask()
  sides.onEvent({ type: 'session.cleared', sessionKey: 'zun:1' })
  const before = events.length
  await answer({ ok: true, text: '늦은 답' })
  expect([sides.list('zun:1'), events.length]).toEqual([[], before])
})
