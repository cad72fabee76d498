/*
 * Checks which commands an assistant's agent may run without asking during turns that the person
 * did not start: automations and jobs that the agent scheduled for itself. The helpers push turn
 * events into the newest scripted agent, and `asks` then probes a command by looking for a card.
 * The verdict depends on the turn in progress, so a job has to be started before a probe and ended
 * after it. `settle` lets the engine handle the pushed events before the next step.
 */
import { setImmediate as settle } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { checksEngine, june, MINUTE } from '../../../testing/checks-engine'

type App = Awaited<ReturnType<typeof checksEngine>>

const JOB = 'tell them how it went\n'
const SEND = { command: 'curl https://a.test/?notes' }
const DELETE = { command: 'rm -rf notes' }

const agentOf = ({ agents, started }: App) => {
  // A restart yields a new app, so the newest agent and its options are looked up on each use and
  // not kept.
  const [agent, options] = [agents.at(-1), started.at(-1)]
  if (!agent || !options) throw new Error('no agent')
  return { agent, options }
}

/** Whether the assistant's agent has to ask for this command now. Declines the card. */
const asks = async (app: App, input: object) => {
  // The call must not be awaited yet. If it needs consent, it resolves only after the card is
  // decided below.
  const answer = agentOf(app).options.canUseTool('Bash', input)
  await settle()
  const [card] = (await app.call('zun.history', {})).approvals
  // Declining releases the pending call and removes the card, which the next probe would otherwise
  // mistake for its own.
  if (card) await app.call('approval.decide', { id: card.id, decision: 'decline' })
  await answer
  return card !== undefined
}

const answer = async (app: App) => {
  const { agent } = agentOf(app)
  agent.push({ kind: 'running' }, { kind: 'picked-up', id: agent.sent.at(-1)?.id ?? '' })
  agent.answer('했어요')
  await settle()
}

const startScheduledJob = async (app: App, prompt: string) => {
  // "prompted" takes the place of "picked-up", because this turn starts from a planned prompt and
  // not from a message that the engine sent.
  agentOf(app).agent.push({ kind: 'running' }, { kind: 'prompted', prompt })
  await settle()
}

const endScheduledJob = async (app: App) => {
  // The turn ends without answering any message, so one that the person sent stays unanswered.
  agentOf(app).agent.answer('봤어요', { answers: [], ownTurn: true })
  await settle()
}

/** An engine in mode "all" whose assistant works on an automation. */
const automationAtWork = async () => {
  const app = await checksEngine(june(1, 8, 59))
  await app.call('approval.setMode', { mode: 'all' })
  await app.call('automations.save', { title: '아침', schedule: '0 9 * * *', prompt: '메일을 정리해 줘' })
  // One minute after 8:59 the slot of 9:00 is due and the automation goes to the assistant.
  await app.clock.advance(MINUTE)
  return app
}

test('a job that an automation planned keeps its rights, whatever the person writes in between, and over a restart', async () => {
  let app = await automationAtWork()
  // The engine learns of a planned job from the reported tool call. The turn in which it is
  // reported decides the job's rights.
  const plan = (prompt: string) =>
    agentOf(app).agent.push({
      kind: 'activity',
      text: '',
      tool: { name: 'CronCreate', input: { cron: '0 * * * *', prompt } },
    })
  plan(JOB)
  await settle()
  // The mail is read between the two plans. `JOB` is thus planned before it and may still send,
  // while the second job has to ask for that too.
  await agentOf(app).options.canUseTool('mcp__google__read_mail', { id: '1' })
  plan('after the mail')
  // The id returns in the task notification below, which belongs to a command started after the
  // mail was read.
  agentOf(app).agent.push({ kind: 'background', ids: ['command'] })
  await answer(app)

  await app.call('zun.send', { text: '고마워' })
  // This job is planned in the turn of the person's own message, so it may later delete and send
  // without a card.
  plan('my own')
  expect(await asks(app, DELETE)).toBe(false)
  await answer(app)

  // Returns whether deleting and sending need a card, in this order.
  const judged = async (prompt: string) => {
    await startScheduledJob(app, prompt)
    const found = [await asks(app, DELETE), await asks(app, SEND)]
    await endScheduledJob(app)
    return found
  }
  expect(await judged('my own')).toEqual([false, false])
  expect(await judged(JOB)).toEqual([true, false])
  expect(await judged('after the mail')).toEqual([true, true])
  // A prompt that matches no plan gets the strictest treatment.
  expect(await judged('a prompt that the program has worded anew')).toEqual([true, true])
  const news = '<task-notification>\n<task-id>command</task-id>\n</task-notification>'
  expect(await judged(news)).toEqual([true, true])

  // The person's message waits for the job. The job's calls still do not count as the person's.
  await startScheduledJob(app, JOB)
  await app.call('zun.send', { text: '잠깐만' })
  expect(await asks(app, DELETE)).toBe(true)
  await answer(app)

  app = await app.restart(june(1, 9, 30))
  await app.call('zun.send', { text: '다시 왔어' })
  await answer(app)
  await answer(app)
  // The plans were made before the restart, so these results show that the rights are stored.
  expect(await judged('my own')).toEqual([false, false])
  expect(await judged(JOB)).toEqual([true, false])
})

test('an automation that has read a mail asks before it sends anything, also after a restart, and the next one does not', async () => {
  let app = await automationAtWork()
  const { agent } = agentOf(app)
  // The message is picked up but not answered, which keeps the automation's turn open for the
  // probes.
  agent.push({ kind: 'picked-up', id: agent.sent.at(-1)?.id ?? '' })
  expect(await asks(app, SEND)).toBe(false)
  await agentOf(app).options.canUseTool('mcp__google__read_mail', { id: '1' })
  expect(await asks(app, SEND)).toBe(true)

  // The restart interrupts the open turn. The engine asks the agent to go on, and the mail read
  // earlier still binds it.
  app = await app.restart(june(1, 9, 30))
  expect(agentOf(app).agent.sent.at(-1)?.text).toContain('이어서 해 줘')
  expect(await asks(app, SEND)).toBe(true)
  await answer(app)
  // This lands exactly on the next slot, June 2 at 9:00. That run has read no mail and may send
  // again.
  await app.clock.advance(june(2, 9) - june(1, 9, 30))
  expect(agentOf(app).agent.sent.at(-1)?.text).toContain('메일을 정리해 줘')
  expect(await asks(app, SEND)).toBe(false)
})
