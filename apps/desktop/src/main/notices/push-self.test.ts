/*
 * Drives PushSelf with a fake clock, a store in a temporary file and a sender that records each
 * attempt, so that order, retries and restarts can be checked exactly. Events go in through wait,
 * decide or onEvent, and sent() lets the queue run before it returns the attempts.
 */
import { randomUUID } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Approval, ChatMessage, EngineEvent } from '@pelmoria/contract'
import { FakeClock } from '@pelmoria/engine/testing/fake-clock'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, test } from 'vitest'
import { createPushSelf } from './push-self'
import { openStoreFile } from './push-store'
import type { PendingWait } from './wait'

const ID = randomUUID()
const MINUTE = 60_000

/**
 * Passing the file of an earlier start acts as a restart with the pushes it stored.
 */
const start = (file = path.join(tempFolder(), 'open.json'), clock = new FakeClock()) => {
  const world = { looking: false, online: true }
  const tried: string[] = []
  const store = openStoreFile(file)
  let refs = 0
  const phone = createPushSelf({
    send: async (kind, ref, closing) => {
      // Recorded before the online check, so failed attempts are listed too.
      tried.push(`${closing ? 'withdraw' : kind} ${ref}`)
      if (!world.online) throw new Error('signed_out')
    },
    looking: () => world.looking,
    now: () => clock.now(),
    store,
    newRef: () => `ref${++refs}`,
    later: (run, ms) => clock.setTimeout(run, ms),
  })
  return {
    phone,
    world,
    clock,
    file,
    store,
    wait: (more?: Partial<PendingWait>) =>
      phone.waiting({ id: ID, title: '', body: '', tool: 'Bash', target: { kind: 'zun' }, ...more }),
    decide: () => phone.onEvent({ type: 'approval.decided', approval: { id: ID } as Approval }),
    /** What was sent since the last call, after this much time has passed. */
    sent: async (ms = 0) => {
      // Lets the queued sends settle first, so a retry timer exists before the time moves on.
      await clock.advance(0)
      await clock.advance(ms)
      return tried.splice(0)
    },
  }
}

test('only an own approval that the person does not see is pushed, once, and withdrawn when decided', async () => {
  const { wait, decide, sent, world, store } = start()
  wait({ target: { kind: 'room', roomId: 'r' } })
  wait({ tool: 'pelmoria_pm_ask' })
  wait({ id: ID.toUpperCase() })
  const seen = randomUUID()
  world.looking = true
  wait({ id: seen })
  world.looking = false
  // The id was used up while the person was looking, so it is not pushed later.
  wait({ id: seen })
  expect(await sent()).toEqual([])

  for (const step of [wait, wait, decide, decide]) step()
  expect(await sent()).toEqual([`wait ${ID}`, `withdraw ${ID}`])
  expect(store.load()).toEqual([])
})

test('a withdrawal is tried every minute and after a restart, for a day', async () => {
  const { wait, decide, sent, world, file, store } = start()
  world.online = false
  wait()
  decide()
  // The push itself is tried once. The withdrawal is tried at 0, 1 and 2 minutes, hence three
  // times.
  expect(await sent(2 * MINUTE)).toEqual([`wait ${ID}`, ...Array(3).fill(`withdraw ${ID}`)])

  const entries = store.load()
  // The entry x has no UUID. The one without a time must be dropped, or it would replace the
  // closing entry of the same id and stop the withdrawal.
  writeFileSync(file, JSON.stringify([...entries, { id: 'x', at: 1, closing: true }, { id: ID }, null]))
  expect(await start(file).sent()).toEqual([`withdraw ${ID}`])

  store.save(entries)
  // One millisecond past the day, the entry is deleted without a send and no retry timer remains.
  const nextDay = start(file, new FakeClock(Number(entries[0]?.at) + 24 * 60 * MINUTE + 1))
  expect([await nextDay.sent(), store.load(), nextDay.clock.waiting]).toEqual([[], [], 0])
})

test.for([
  { ms: 2 * MINUTE, pushed: true },
  { ms: 2 * MINUTE - 1 },
  { ms: 2 * MINUTE, status: 'failed' },
  { ms: 2 * MINUTE, sessionKey: 'room:r' },
  { ms: 2 * MINUTE, looking: true },
])(
  'the end of a turn: %o',
  async ({ ms, status = 'done', sessionKey = 'project:1', looking = false, pushed }) => {
    const { phone, clock, world, sent } = start()
    world.looking = looking
    phone.onEvent({ type: 'turn.started', sessionKey })
    await clock.advance(ms)
    phone.onEvent({ type: 'turn.ended', sessionKey, status } as EngineEvent)
    expect(await sent()).toEqual(pushed ? ['done ref1'] : [])
  },
)

test('limited accounts are told once, and a nudge replaces the one before it', async () => {
  const { phone, sent } = start()
  const message = { id: 'm', role: 'system', meta: { kind: 'all-limited' } } as ChatMessage
  for (const _ of [1, 2]) {
    phone.onEvent({ type: 'message', sessionKey: 'zun:pc', message })
    phone.nudge()
  }
  // The repeated message has the same id, so stuck comes once; the second nudge withdraws ref2
  // before it sends ref3.
  expect(await sent()).toEqual(['stuck ref1', 'wait ref2', 'withdraw ref2', 'wait ref3'])
})
