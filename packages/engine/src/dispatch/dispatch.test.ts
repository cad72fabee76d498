/*
 * Checks dispatch from single functions up to whole engines. Most tests talk to `NETWORK_PROGRAM`,
 * started as a real child process, whose behaviour is steered by settings written into its home
 * folder, also while it runs. The engine tests move their timers with a fake clock and reopen the
 * same data folder to play a restart; the last test drives the tools through an MCP client.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import { changeSettings, NETWORK_PROGRAM, type NetworkSettings } from '@pelmoria/stand-ins/network'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { openEngine } from '../../testing/open-engine'
import { tempFolder } from '../../testing/temp-db'
import { connectTo } from '../../testing/tool-client'
import { openDb } from '../core'
import { spawnProcess } from '../process'
import { toDispatchView } from './central-answers'
import { CentralLink } from './central-link'
import { checkOrder } from './check-order'
import { make } from './dispatch-service'
import { DISPATCH_MCP_COPY, DISPATCH_OFF, NO_NETWORK } from './texts'
import { dispatchMcpFor } from './tools'

vi.setConfig({ testTimeout: 60_000 })
/**
 * The fake clock does not move the child process, so results that depend on it are polled in real
 * time.
 */
const soon = <T>(read: () => T) => expect.poll(read, { timeout: 20_000 })

const placesWith = (settings: NetworkSettings) => {
  const home = tempFolder()
  // The test's own settings come last, so they can override the immediate report.
  changeSettings(home, { reportMs: 0, ...settings })
  const env = { PELMORIA_NETWORK_HOME: home }
  // A mock around the real spawn lets tests count the starts and read the exit code of each
  // process.
  const centralSpawn = vi.fn(() =>
    spawnProcess(process.execPath, [NETWORK_PROGRAM, 'dispatch-central'], { env }),
  )
  return { bin: NETWORK_PROGRAM, home, centralSpawn }
}

const linkTo = ({ centralSpawn }: ReturnType<typeof placesWith>) => {
  const central = new CentralLink(centralSpawn)
  // Closes the link when the test ends, also after a failure, so that no child process is left
  // behind.
  onTestFinished(() => central.close())
  return central
}

test.for([
  ['reboot', {}, 'unknown action reboot'],
  ['system.summary', null, 'arguments must be an object'],
  ['system.summary', { host: 'a' }, 'system.summary takes no arguments'],
  ['events.recent', { log: 'System' }, 'events.recent takes { log, count }'],
  ['events.recent', { count: 0, log: 'Security' }, 'log: "System" or "Application"'],
  ['app.logs', { app: 'pos', lines: 1.5 }, 'lines: a whole number 1–200'],
  ['network.check', { host: '-f' }, 'host: a name from the agent’s allow.toml [hosts]'],
  ['services.status', { name: 'a'.repeat(65) }, 'name: a name from the agent’s allow.toml [services]'],
] as const)('%s with %j is refused', ([action, args, reason]) => {
  // A string given to `toThrow` has to match only a part of the message, so a row may hold just
  // the start of the reason.
  expect(() => checkOrder(action, args)).toThrow(`refused: ${reason}`)
})

test('entries that the central left incomplete are dropped', () => {
  const agent = { id: 'a', fingerprint: 'f', state: 'revoked', paired_at: 1, online: true }
  // One agent survives: the state `new` and the null entry drop the others. Of its hosts only
  // `pos` stays, as `a b` has a space and 7 is no string. It claims to be online but is revoked,
  // and the view shows it offline.
  const view = toDispatchView({
    agents: [
      { ...agent, status: { choices: { hosts: ['pos', 'a b', 7] } } },
      { ...agent, state: 'new' },
      null,
    ],
    pending: [{ id: 'p', fingerprint: 'f', at: 1 }],
    orders: [{ id: 'o', agent: 'a', action: 'x', state: 'lost', created: 1 }],
  })
  const agents = [{ name: '에이전트', online: false, choices: { hosts: ['pos'] } }]
  // Arrays must have equal length in `toMatchObject`, so this also proves that the other entries
  // are gone.
  expect(view).toMatchObject({ central: null, agents, pending: [], orders: [] })
})

test('a central that cannot start says why, and the next call tries again', async () => {
  const places = placesWith({ centralError: 'locked' })
  const central = linkTo(places)
  await expect(central.call('list')).rejects.toThrow('지시함: locked')
  changeSettings(places.home, { centralError: '' })
  // A refusal of the id can only come from a running central, so the same link has recovered from
  // its failed start.
  await expect(central.call('revoke', { agent: 'x' })).rejects.toThrow('refused: unknown id x')
  const missing = new CentralLink(() => spawnProcess(path.join(places.home, 'none'), []))
  await expect(missing.call('list')).rejects.toThrow('지시함: the central could not start (')
})

test('without the app or the program the methods say what is missing', async () => {
  const { call } = openEngine(tempFolder())
  // The two errors follow the order of the checks in `requireCentral`: first the switch, then,
  // once the app is installed, the program.
  await expect(call('dispatch.list', {})).rejects.toThrow(DISPATCH_OFF)
  await call('apps.install', { id: 'dispatch' })
  await expect(call('dispatch.pairCode', {})).rejects.toThrow(NO_NETWORK)
})

test('an overdue order asks once, also across a restart, and its repeat leaves a note', async () => {
  // An offline agent sends no report, and with `orderMs` at 0 the order is already overdue at the
  // first check.
  const network = placesWith({ agent: { online: false }, orderMs: 0 })
  const clock = new FakeClock()
  const dataDir = tempFolder()
  let engine = openEngine(dataDir, { network, clock })
  await engine.start()
  await engine.call('apps.install', { id: 'dispatch' })
  expect(await engine.call('dispatch.list', {})).toEqual({
    central: null,
    agents: [],
    pending: [],
    orders: [],
  })
  // Without this file it is clear that the listing above did not start the central.
  expect(existsSync(path.join(network.home, 'dispatch.db'))).toBe(false)

  // Asking for a code starts the central, and an agent then waits in `pending` for the person's
  // answer.
  await engine.call('dispatch.pairCode', {})
  const agent = (await engine.call('dispatch.list', {})).pending[0]?.id ?? ''
  await engine.call('dispatch.answer', { agent, allow: true })
  const { order } = await engine.call('dispatch.order', { agent, action: 'printers.list' })
  const cards: { id: string; summary: string }[] = []
  engine.onEvent((event) => event.type === 'approval.requested' && cards.push(event.approval))
  // Equals the interval of `DispatchAlerts`, so one advance causes one check.
  await clock.advance(15_000)
  await soon(() => cards[0]?.summary).toContain("'부산 지점'에 보낸 프린터 확인 지시가")
  await engine.stop()

  engine = openEngine(dataDir, { network, clock })
  // Nothing has called `start` yet, so this works only because the constructor of `DispatchAlerts`
  // already watches stored cards.
  await engine.call('approval.decide', { id: cards[0]?.id ?? '', decision: 'approve' }) // the window opens first
  await engine.start()
  // One start before the restart and one after it, which the approved card caused by sending the
  // order again.
  expect(network.centralSpawn).toHaveBeenCalledTimes(2)
  // The newest order comes first. Its `retryOf` and attempt 2 make the next alert a note in place
  // of a second card.
  await soon(async () => (await engine.call('dispatch.list', {})).orders).toMatchObject([
    { attempt: 2, retryOf: order.id },
    { id: order.id, state: 'expired' },
  ])
  await clock.advance(15_000)
  await soon(async () => (await engine.call('zun.history', {})).messages).toMatchObject([
    { meta: { kind: 'dispatch' }, text: expect.stringContaining('다시 보낸 프린터 확인 지시도') },
  ])

  await engine.call('apps.remove', { id: 'dispatch' })
  // Index 1 is the process started after the restart; removing the app must end it normally.
  await soon(() => network.centralSpawn.mock.results[1]?.value.exitCode).toBe(0)
})

test('whoever approved a card learns when its order cannot be sent again', async () => {
  const dataDir = tempFolder()
  // Opening an engine once creates the database and its tables, so that the card can be inserted
  // while no engine runs.
  await openEngine(dataDir).stop()
  const db = openDb(path.join(dataDir, 'engine.db'))
  // The values follow the column order of the table. The order id has 26 characters to fit
  // `ORDER_ID`; with any other length `watch` would return without a word and no message would
  // appear.
  const card = [
    'card',
    'zun:pc',
    'dispatch:resend',
    '다시 보낼까요?',
    `{"order":"${'A'.repeat(26)}"}`,
    'pending',
    1,
  ]
  db.prepare('INSERT INTO approvals VALUES (?, ?, ?, ?, ?, ?, ?, NULL)').run(card)
  db.close()
  const { call } = openEngine(dataDir)
  // The app was not installed in this folder, so the resend fails at the switch and its error text
  // ends up in the message.
  await call('approval.decide', { id: 'card', decision: 'approve' })
  await soon(async () => (await call('zun.history', {})).messages).toMatchObject([
    { text: `지시함: 지시를 다시 보내지 못했어요 — ${DISPATCH_OFF}` },
  ])
})

test('an agent gets the report as data, or learns why there is none', async () => {
  const places = placesWith({})
  const { calls, handlers } = make({
    central: linkTo(places),
    hasState: () => true,
    enabled: () => true,
    log() {},
  })
  await handlers['dispatch.pairCode']({})
  const agent = (await calls.list()).pending[0]?.id ?? ''
  await handlers['dispatch.answer']({ agent, allow: true })
  // Both variables change during the test, so the server gets functions that read them at each
  // call.
  let on = true
  let sleep = async () => {}
  const client = await connectTo(
    await dispatchMcpFor({ calls, installed: () => on, waitMs: 1000, sleep: () => sleep() }),
  )
  const use = async (name: string, input: Record<string, unknown>) => {
    const { content } = await client.callTool({ name: `dispatch_${name}`, arguments: input })
    return (content as { text: string }[]).map(({ text }) => text)
  }
  const check = { agent, action: 'network.check', args: { host: 'pos-server' } }

  const report = await use('order', check)
  // The first text is the head with the order's id and state; the notice about the source must
  // come before the data itself.
  expect(report.slice(1)).toEqual([
    DISPATCH_MCP_COPY.from('부산 지점'),
    expect.stringContaining('"tcp_ok":true'),
  ])
  // Reading the finished order later must give the very same texts as waiting for it did.
  expect(await use('report', { order: JSON.parse(report[0] ?? '').order })).toEqual(report)
  expect(await use('order', { ...check, args: {} })).toEqual(['refused: network.check takes { host }'])

  changeSettings(places.home, { agent: { status: { off: true } } })
  expect(await use('order', check)).toEqual([expect.stringContaining('"state":"failed","error":"off_here"')])
  changeSettings(places.home, { agent: { online: false } })
  // The sleep returns at once here, so the handler keeps polling until one real second has passed.
  expect((await use('order', check))[1]).toContain('보냈지만 아직 보고가 없어요')
  // Switches the app off during the first wait, after the order was sent; the next poll must then
  // end with the error.
  sleep = async () => {
    on = false
  }
  expect(await use('order', check)).toEqual([DISPATCH_MCP_COPY.off])

  on = true
  await handlers['dispatch.revoke']({ agent })
  // A revoked agent is still found by its id, so the refusal can name it, while the listing below
  // leaves it out.
  expect(await use('order', check)).toEqual([DISPATCH_MCP_COPY.notActive('부산 지점')])
  expect(await use('agents', {})).toEqual(['{"agents":[]}'])
})
