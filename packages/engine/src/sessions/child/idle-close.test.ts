/*
 * Checks when a conversation gives up its agent program and when it has to keep it, by moving a
 * fake clock over the idle timer. A test mostly starts from `answered`, so that a child exists and
 * no turn runs, then adds background work, a planned wake-up or another message. `settle` lets
 * pushed events take effect before the clock moves, because the timer looks at the session's state
 * only when it fires. The last tests cover the two other ways to lose a child: `release` and
 * `close`.
 */
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../../testing/session-fixture'
import { wake } from '../limits/limit-wait'
import { idleChild, release } from './idle-close'

const MINUTE_MS = 60_000

/**
 * Gives a session whose first turn is over, which is the state in which the idle timer runs.
 */
const answered = async (setup?: Parameters<typeof openSession>[0]) => {
  const opened = openSession(setup)
  opened.session.send('하나')
  takeUp(opened.agent())
  opened.agent().answer('1')
  await opened.settle()
  return opened
}

test('an idle child ends after half an hour and the next message carries its record on', async () => {
  const { session, agents, started, clock } = await answered()
  await clock.advance(30 * MINUTE_MS)
  expect(agents[0]?.closed).toBe(true)
  // No timer may be left after the child is gone, or it could fire for the next one.
  expect(clock.waiting).toBe(0)
  session.send('둘')
  expect(started[1]).toMatchObject({ resume: 'agent-session' })
  expect(session.phase).toBe('starting')
})

// No idle timer is set for a session that uses no slots. The child still counts as idle, so
// `idleChild` alone does not mean that it will be closed.
test('the assistant keeps its child', async () => {
  const { session, clock } = await answered({ kind: 'zun' })
  await clock.advance(24 * 60 * MINUTE_MS)
  expect(session.hasChild).toBe(true)
  expect(idleChild(session)).toBe(true)
})

test('a background task keeps the child for two hours, a sub-agent until it ends', async () => {
  const task = await answered()
  task.agent().push({ kind: 'background', ids: ['server'] })
  await task.settle()
  await task.clock.advance(119 * MINUTE_MS)
  expect(task.session.hasChild).toBe(true)
  expect(release(task.session)).toBe(false)
  // The age of the task is checked only when the 30-minute timer fires, so a task that passes two
  // hours may hold the child for up to one more interval. 119 + 31 = 150 minutes covers that.
  await task.clock.advance(31 * MINUTE_MS)
  expect(task.session).toMatchObject({ hasChild: false, busyNow: false })
  expect(task.of('phase').at(-1)).toMatchObject({ background: 0 })

  const { session, agent, clock, settle } = await answered()
  agent().push({ kind: 'subagent-started', id: 's1', title: '', agentType: null, prompt: '' })
  await settle()
  await clock.advance(300 * MINUTE_MS)
  expect(session.workingAlone).toBe(true)
  agent().push({ kind: 'subagent-ended', id: 's1', status: 'done' })
  await settle()
  // While a sub-agent ran, `closeIdle` returned without a new timer. Its end has to start a full
  // half hour: the child is there after 29 minutes and gone after 30.
  await clock.advance(29 * MINUTE_MS)
  expect(session.hasChild).toBe(true)
  await clock.advance(MINUTE_MS)
  expect(session.hasChild).toBe(false)
})

test('an agent that has planned to look again later is there when the time comes', async () => {
  const { session, agent, clock, settle } = await answered()
  const input = { delaySeconds: 1800 }
  agent().push({ kind: 'activity', text: '', tool: { name: 'ScheduleWakeup', input } })
  await settle()
  // The wake-up is due after 1800 seconds, just when the first idle check comes at 30 minutes. The
  // child must survive that check, so it is still there one millisecond before the next one at 60.
  await clock.advance(60 * MINUTE_MS - 1)
  expect(session.hasChild).toBe(true)
  await clock.advance(30 * MINUTE_MS)
  expect(session.hasChild).toBe(false)
})

test('an agent that looks at set times is kept, and so is the one that takes over from it', async () => {
  const { session, agents, agent, clock, settle } = await answered()
  agent().push({ kind: 'activity', text: '', tool: { name: 'CronCreate', input: { cron: '0 9 * * *' } } })
  // `stop` ends the wake-ups but not the cron plan, which must go on keeping the child.
  agent().push({ kind: 'activity', text: '', tool: { name: 'ScheduleWakeup', input: { stop: true } } })
  await settle()
  await clock.advance(24 * 60 * MINUTE_MS)
  expect(session.hasChild).toBe(true)
  agent().end()
  await settle()
  // The second child never calls `CronCreate` itself, so the plan has to outlive the child that
  // made it.
  session.send('둘')
  takeUp(agent())
  agent().answer('2')
  await settle()
  await clock.advance(24 * 60 * MINUTE_MS)
  expect(agents).toHaveLength(2)
  expect(session.hasChild).toBe(true)
})

test('an agent that was to tell something at a set time ends once it has', async () => {
  const { session, agent, clock, settle } = await answered()
  const input = { cron: '0 15 28 12 *', recurring: false }
  agent().push({ kind: 'activity', text: '', tool: { name: 'CronCreate', input } })
  await settle()
  await clock.advance(5 * 60 * MINUTE_MS)
  expect(session.hasChild).toBe(true)
  // One round of work by the agent itself uses up a plan that does not recur, and the usual half
  // hour begins.
  agent().push({ kind: 'running' }, { kind: 'idle' })
  await settle()
  await clock.advance(30 * MINUTE_MS)
  expect(session.hasChild).toBe(false)
})

test('a slot is given up only by a child that nobody needs', async () => {
  const { session, agents } = await answered()
  session.send('둘')
  expect(release(session)).toBe(false)
  const idle = await answered()
  expect(release(idle.session)).toBe(true)
  expect(idle.agents[0]?.closed).toBe(true)
  expect(agents[0]?.closed).toBe(false)
})

test('after closing nothing starts again, and what waited is still stored', async () => {
  // `mayStart` refuses until the session is closed and allows a start from then on. Hence `wake`
  // could start a child here if closing did not prevent it.
  const waiting = openSession({ mayStart: () => waiting.session.closed })
  waiting.session.send('하나')
  await waiting.session.close()
  wake(waiting.session)
  expect(waiting.agents).toHaveLength(0)

  const counts: number[] = []
  const { session, agents, clock, db } = openSession({ onChildCount: (delta) => counts.push(delta) })
  session.send('하나')
  session.send('둘')
  await session.close()
  await session.interrupt()
  await clock.advance(24 * 60 * MINUTE_MS)
  expect(() => session.send('셋')).toThrow('대화를 찾을 수 없어요')
  expect(agents).toHaveLength(1)
  expect(clock.waiting).toBe(0)
  // One start and one end are counted, although `interrupt` runs after `close`.
  expect(counts).toEqual([1, -1])
  // The child was given the first message but never took it up, so its row is still there beside
  // that of the second.
  expect(db.prepare('SELECT text FROM held_messages').pluck().all()).toEqual(['하나', '둘'])
})
