/*
 * Runs an engine on a real SQLite database that runs out of room, and checks that approvals,
 * answers and Stop still reach the agent while nothing can be written. The tests take an engine
 * from `atWork` with one turn under way and one message queued, and call `fill` just before the
 * step that has to cope. `makeRoom` lifts the limit, and advancing the fake clock then lets the
 * waiting messages reach the database. `shown` is what listeners were told and `stored` is what
 * the history returns, so comparing them tells display from storage.
 */
import type { EngineEvent } from '@pelmoria/contract'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { openEngine } from '../../testing/open-engine'
import { ScriptedAgent } from '../../testing/scripted-agent'
import { takeUp } from '../../testing/session-fixture'
import { tempFolder } from '../../testing/temp-db'
import type { AgentChildOptions } from '../agents'
import type { Db } from '../core'

const NOTE = expect.stringMatching(/^system: 디스크가 가득/)
const LONG = '긴 답 '.repeat(5000)

/** An engine whose assistant is working, with a second message queued. */
const atWork = async () => {
  // The spy still runs the real method but records the connection that each call was made on,
  // which gives the test a handle on a database that the engine opens itself.
  const pragma = vi.spyOn(Database.prototype, 'pragma')
  onTestFinished(() => pragma.mockRestore())
  const clock = new FakeClock()
  const agent = new ScriptedAgent()
  const started: AgentChildOptions[] = []
  const engine = openEngine(tempFolder(), {
    clock,
    // The options are kept because `ask` later calls `canUseTool` on them, in the role of the
    // agent.
    startChild: (options) => {
      started.push(options)
      return agent
    },
  })
  // The size limit is set for one connection, so this must be the engine's own.
  const db = pragma.mock.contexts[0] as Db
  const events: EngineEvent[] = []
  engine.onEvent((event) => events.push(event))
  await engine.start()
  const { call } = engine
  await call('approval.setMode', { mode: 'ask' })
  await call('zun.send', { text: '하나' })
  await call('zun.send', { text: '둘' })
  takeUp(agent)
  await clock.advance(0)
  return {
    call,
    onEvent: engine.onEvent,
    clock,
    agent,
    db,
    // Returns the pending permission promise, which settles once the card is decided. The 20,000
    // characters cannot fit into space left over in existing pages, so storing the card needs new
    // ones.
    ask: (command = `rm -rf ${'x'.repeat(20_000)}`) => started[0]?.canUseTool('Bash', { command }),
    shown: () => events.flatMap((one) => (one.type === 'message' ? line(one.message) : [])),
    stored: async () => (await call('zun.history', {})).messages.map(line),
    fill() {
      // SQLite does not go below the present size, so a limit of 1 means that the file cannot
      // grow. Free space inside the file remains, and the loop uses it up with tiny rows until an
      // insert throws.
      db.pragma('max_page_count = 1')
      const log = db.prepare(`INSERT INTO events (ts, kind, detail) VALUES (0, 'filler', '{}')`)
      expect(() => {
        for (;;) log.run()
      }).toThrow('full')
    },
    makeRoom: () => db.pragma('max_page_count = 1000000'),
  }
}

const line = ({ role, text }: { role: string; text: string }) => `${role}: ${text}`

test('on a full disk the agent works on, the person is told once, and all is stored when there is room', async () => {
  const { call, clock, agent, ask, shown, stored, fill, makeRoom } = await atWork()
  fill()
  const decision = ask()
  await clock.advance(0)
  const [card] = (await call('zun.history', {})).approvals
  expect(await call('approval.decide', { id: card?.id ?? '', decision: 'approve' })).toEqual({ ok: true })
  expect(await decision).toMatchObject({ behavior: 'allow' })
  agent.answer(LONG)
  await clock.advance(0)
  takeUp(agent)
  agent.answer('2')
  // A whole minute on the full disk must not repeat the note: it appears once in `said`.
  await clock.advance(60_000)
  const said = [NOTE, `assistant: ${LONG}`, 'user: 둘', 'assistant: 2']
  // The first two messages were shown before the disk filled up. The queued one is shown again
  // when its turn begins, hence its place between the two answers.
  expect(shown().slice(2)).toEqual(said)
  await expect(call('zun.send', { text: '셋' })).rejects.toThrow(/^디스크가 가득/)
  await expect(call('zun.new', {})).rejects.toThrow(/^디스크가 가득/)

  makeRoom()
  await clock.advance(2000)
  // The queued message is stored once, after the first answer, in the order in which the
  // conversation really ran.
  expect(await stored()).toEqual(['user: 하나', ...said])
  await call('zun.send', { text: '넷' })
  // The message refused on the full disk is absent: it must not reach the agent later.
  expect(agent.sent.map(({ text }) => text)).toEqual(['하나', '둘', '넷'])
})

test('a card that is answered at once reaches the agent although it is not stored yet', async () => {
  const { call, onEvent, ask, fill } = await atWork()
  fill()
  // Decides from inside the event that announces the card, so the answer arrives before the card
  // could be stored.
  onEvent((event) => {
    if (event.type === 'approval.requested')
      void call('approval.decide', { id: event.approval.id, decision: 'decline' })
  })
  expect(await ask()).toMatchObject({ behavior: 'deny' })
})

test('a card that allows a command for good is settled everywhere, although the rule does not fit', async () => {
  const { call, onEvent, clock, ask, fill } = await atWork()
  const decided = vi.fn()
  onEvent(({ type }) => type === 'approval.decided' && decided())
  const decision = ask(`${'x'.repeat(20_000)} run`)
  await clock.advance(0)
  // The card is requested before the disk fills up, so here it is the lasting rule with its long
  // command that finds no room.
  fill()
  const [card] = (await call('zun.history', {})).approvals
  const answer = call('approval.decide', { id: card?.id ?? '', decision: 'approve', remember: true })
  await expect(answer).rejects.toThrow(/^디스크가 가득/)
  // The caller gets the error about the rule, but the agent must not be left waiting and other
  // windows must not keep an open card.
  expect(await decision).toMatchObject({ behavior: 'allow' })
  expect(decided).toHaveBeenCalled()
})

test('a message that does not fit is refused in Korean', async () => {
  const { call, stored, fill } = await atWork()
  fill()
  await expect(call('zun.send', { text: LONG })).rejects.toThrow(/^디스크가 가득/)
  expect(await stored()).toEqual(['user: 하나', 'user: 둘'])
})

test('a refused message can be sent again with its uploads', async () => {
  const { call, fill, makeRoom } = await atWork()
  const { id } = await call('upload.begin', { name: 'a.txt', mediaType: 'text/plain', size: 2 })
  await call('upload.chunk', { id, offset: 0, data: btoa('hi') })
  const send = () => call('zun.send', { text: LONG, uploads: [id] })
  fill()
  // The failed send must not use up the upload, because the same id is sent again below.
  await expect(send()).rejects.toThrow(/^디스크가 가득/)
  makeRoom()
  expect(await send()).toMatchObject({ files: 1 })
})

test.each(['full', 'read-only'])('Stop reaches the agent when the database is %s', async (trouble) => {
  const { call, clock, agent, db, ask, fill } = await atWork()
  const quiet = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => quiet.mockRestore())
  void ask()
  await clock.advance(0)
  if (trouble === 'full') fill()
  else db.pragma('query_only = ON')
  await call('turn.interrupt', { takeBack: true })
  expect(agent.interrupts).toBe(1)
  db.pragma('query_only = OFF')
})
