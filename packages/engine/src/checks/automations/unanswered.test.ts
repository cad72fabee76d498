// What happens to other work while the person answers nothing.
import { expect, test } from 'vitest'
import { checksEngine, HOUR, june, MINUTE } from '../../../testing/checks-engine'
import { FULL } from '../../../testing/manager-fixture'
import { ScriptedAgent } from '../../../testing/scripted-agent'
import type { AgentChildOptions, ToolDecision } from '../../agents'

type App = Awaited<ReturnType<typeof checksEngine>>
type Work = (text: string, options: AgentChildOptions) => Promise<unknown>

/** An agent that does the work of each message and then answers it; it hangs while the work does not end. */
class Worker extends ScriptedAgent {
  constructor(
    private readonly work: Work,
    private readonly options: AgentChildOptions,
  ) {
    super()
  }

  override send(...message: Parameters<ScriptedAgent['send']>): string {
    const id = super.send(...message)
    this.push({ kind: 'running' }, { kind: 'picked-up', id })
    void this.work(message[0], this.options).then(() => this.answer('마쳤어요', { answers: [id] }))
    return id
  }

  override async interrupt(): Promise<void> {
    await super.interrupt()
    this.answer('', { ok: false })
  }
}

const REMOVE = { command: 'rm -rf old', description: '옛 폴더 지우기' }

/** Removes the old folder when it is asked to clean up; `answers` has what it heard. */
const cleaner = () => {
  const answers: (ToolDecision | undefined)[] = []
  const heard: string[] = []
  const work: Work = async (text, { canUseTool }) => {
    heard.push(/⏰ 자동화 · (.+)|✅ 허용한 일/.exec(text)?.slice(0, 2).findLast(Boolean) ?? text)
    if (/청소|허용한 일/.test(text)) answers.push(await canUseTool('Bash', REMOVE))
  }
  return { answers, heard, newAgent: (options: AgentChildOptions) => new Worker(work, options) }
}

const daily = (app: App, title: string, hour: number) =>
  app.call('automations.save', { title, schedule: `0 ${hour} * * *`, prompt: title })

const cardsOf = async ({ call }: App) => (await call('nudge.list', {})).groups.flatMap(({ items }) => items)

/** In steps, as the agents work in between. */
const until = async ({ clock }: App, time: number) => {
  while (clock.now() < time) await clock.advance(Math.min(HOUR / 2, time - clock.now()))
}

const count = (heard: string[], title: string) => heard.filter((one) => one === title).length

test('for fourteen days nobody answers a consent: reminders come each day, and a late yes does its work once', async () => {
  const { answers, heard, newAgent } = cleaner()
  let app = await checksEngine(june(1, 8), [], { newAgent })
  for (const [title, hour] of [
    ['청소', 9],
    ['약', 9],
    ['저녁 약', 21],
  ] as const)
    await daily(app, title, hour)
  await until(app, june(7, 22))
  app = await app.restart(june(8, 8))
  await until(app, june(14, 22))
  expect(['청소', '약', '저녁 약'].map((title) => count(heard, title))).toEqual([14, 14, 14])
  const [card, ...others] = await cardsOf(app)
  expect([card?.approval, others]).toMatchObject([{ tool: 'Bash', late: true }, []])
  expect(new Set(answers.map((answer) => answer?.behavior))).toEqual(new Set(['deny']))

  app = await app.restart(june(15, 8))
  await app.call('approval.decide', { id: card?.approval.id ?? '', decision: 'approve' })
  await app.clock.advance(0)
  expect([heard.at(-1), answers.at(-1)]).toEqual(['✅ 허용한 일', { behavior: 'allow' }])
  await until(app, june(15, 10))
  expect([answers.at(-1)?.behavior, (await cardsOf(app)).length]).toEqual(['deny', 1])
})

test('a late no ends the matter', async () => {
  const { heard, newAgent } = cleaner()
  const app = await checksEngine(june(1, 8), [], { newAgent })
  for (const title of ['청소', '약']) await daily(app, title, 9)
  await until(app, june(1, 10))
  const [card] = await cardsOf(app)
  await app.call('approval.decide', { id: card?.approval.id ?? '', decision: 'decline' })
  await (await app.restart(june(1, 11))).clock.advance(0)
  expect(heard).toEqual(['청소', '약'])
})

test('an agent that hangs in an automation is stopped for the next one, and the person is told', async () => {
  const heard: string[] = []
  const work: Work = (text) => {
    heard.push(text.includes('청소') ? '청소' : '약')
    return text.includes('청소') ? new Promise(() => {}) : Promise.resolve()
  }
  const newAgent = (options: AgentChildOptions) => new Worker(work, options)
  const app = await checksEngine(june(1, 8), [], { newAgent })
  for (const title of ['청소', '약']) await daily(app, title, 9)
  await until(app, june(3, 10))
  expect(count(heard, '약')).toBe(3)
  expect((await app.said()).filter((text) => text.startsWith('AI가 30분 넘게'))).toHaveLength(3)
})

test('two open consents do not keep the agents of all other projects from starting', async () => {
  const { answers, heard, newAgent } = cleaner()
  const app = await checksEngine(june(1, 8), [], { newAgent, memory: () => FULL })
  await app.call('approval.setMode', { mode: 'auto' })
  const { project } = await app.call('project.add', { dir: app.dataDir })
  for (const text of ['청소 하나', '청소 둘', '다른 일']) {
    const { key } = (await app.call('session.create', { projectId: project.id })).session
    await app.call('session.send', { key, text })
    await app.clock.advance(0)
  }
  await app.clock.advance(29 * MINUTE)
  expect(heard).toHaveLength(2)
  await app.clock.advance(2 * MINUTE)
  expect([heard.at(-1), answers.length, (await cardsOf(app)).length]).toEqual(['다른 일', 2, 2])
})
