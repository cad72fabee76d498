/*
 * Follows the stored tool server list through two children: an early report, a live answer after
 * the settling time, a child that stays silent, and an incomplete first report from its successor.
 */
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../../testing/session-fixture'

test('the assistant tells its tool servers at once, and again when they have had time to connect', async () => {
  const { session, agent, clock, of } = openSession({ kind: 'zun' })
  session.send('하나')
  takeUp(agent())
  agent().push({
    kind: 'init',
    providerSessionId: 'agent-session',
    servers: [{ name: 'my files', status: 'pending' }],
    tools: ['Read', 'mcp__my_files__open'],
  })
  await clock.advance(0)
  expect(session.connections).toMatchObject({
    servers: [{ name: 'my files', tools: ['open'] }],
    settled: false,
  })

  // `mcpStatus` is asked only when the timer fires. At exactly 30 seconds the list already counts
  // as complete, since the check uses `>=`.
  const connected = [{ name: 'my files', status: 'connected', tools: ['open'] }]
  Object.assign(agent(), { mcpStatus: async () => connected })
  await clock.advance(30_000)
  expect(of('zun.connections')).toHaveLength(2)
  expect(session.connections).toMatchObject({ servers: connected, settled: true })

  // Neither a child that does not answer nor the first report of the next one replaces the complete list.
  Object.assign(agent(), { mcpStatus: () => new Promise(() => {}) })
  // The promise never resolves, so only the time limit in `answerInTime` lets `liveConnections`
  // return the stored list.
  const asked = session.liveConnections()
  await clock.advance(5_000)
  expect(await asked).toMatchObject({ servers: connected })
  agent().end()
  await clock.advance(0)
  session.send('둘')
  // This empty report is unsettled and of the same login, so `storeServers` drops it.
  agent().push({ kind: 'init', providerSessionId: 'agent-session', servers: [] })
  await clock.advance(0)
  expect(session.connections).toMatchObject({ servers: connected })
})
