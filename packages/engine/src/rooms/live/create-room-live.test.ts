/*
 * Drives the live connection of rooms through its failures, retries, account changes and watches,
 * with a fake clock and fake sessions instead of a network. Each start adds a session to a list,
 * and a test works on the newest one: it makes it ready or failed, or calls the options it was
 * given. What comes out is collected as events and as the names of signalled tables. Signing in
 * starts the first session, so each test begins with one that is not ready yet.
 */
import type { RoomLiveEvent } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import { createRoomLive } from './create-room-live'
import type { LiveSession, LiveSessionOptions, MessageHandlers } from './live-session'

const MINUTE = 60_000
const MESSAGES = { what: 'messages', roomId: 'room' } as const

/** A fake session. The test decides when it starts or fails. */
const fakeSession = (options: LiveSessionOptions) => {
  let settle = (_running: boolean) => {}
  let failed = () => {}
  const subscriptions = new Set<MessageHandlers>()
  const session: Partial<LiveSession> = {
    ready: new Promise((resolve) => {
      settle = resolve
    }),
    // Stays false even after a failure, so late calls are ignored because the session is no longer
    // the current one, not because of this flag.
    failed: () => false,
    directText: () => true,
    files: () => false,
    onFailed: (listener) => {
      failed = listener
      return () => {}
    },
    onSignals: () => () => {},
    subscribe: (_, handlers) => {
      subscriptions.add(handlers)
      return () => subscriptions.delete(handlers)
    },
    send: async (_, __, id = '') => ({ id, acked: Promise.resolve() }),
    close: vi.fn(async () => {}),
  }
  // The code under test waits for the same promise and registered first, so its handler has run
  // when this returns.
  const run = async () => {
    settle(true)
    await session.ready
  }
  return { session: session as LiveSession, options, subscriptions, run, fail: () => failed() }
}

const setUp = () => {
  const clock = new FakeClock()
  const sessions: ReturnType<typeof fakeSession>[] = []
  let user: string | null = null
  const config = vi.fn()
  const live = createRoomLive({
    userId: () => user,
    config,
    token: vi.fn(),
    log: () => {},
    clock,
    start: (options) => {
      sessions.push(fakeSession(options))
      return newest().session
    },
  })
  const newest = () => sessions.at(-1) as ReturnType<typeof fakeSession>
  const events: RoomLiveEvent[] = []
  const rows: string[] = []
  live.onEvent((event) => events.push(event))
  live.onSignal((table) => rows.push(table))
  const signIn = (id: string | null) => {
    user = id
    live.refresh()
  }
  /** Makes the session fail. Returns the minutes until the next one starts. */
  const waitAfterFailure = async () => {
    // The refresh must not start a session while a retry is pending. The clock moves in steps of
    // five minutes, so shorter waits are rounded up, and the loop ends when no timer is left.
    const [count, from] = [sessions.length, clock.now()]
    newest().fail()
    live.refresh()
    while (sessions.length === count && clock.waiting > 0) await clock.advance(5 * MINUTE)
    return (clock.now() - from) / MINUTE
  }
  signIn('ann')
  return { live, clock, config, sessions, newest, events, rows, signIn, waitAfterFailure }
}

test('the wait after a failure doubles up to an hour, and a good start sets it back', async () => {
  const { newest, waitAfterFailure } = setUp()
  // The sixth wait would be 160 minutes without the limit, the fifth 80.
  for (const minutes of [5, 10, 20, 40, 60, 60]) expect(await waitAfterFailure()).toBe(minutes)
  await newest().run()
  expect(await waitAfterFailure()).toBe(5)
})

test('without a network the next try follows soon, however often it fails', async () => {
  const { clock, config, sessions, newest, events, waitAfterFailure } = setUp()
  config.mockRejectedValue(new TypeError('fetch failed'))
  for (const count of [2, 3, 4]) {
    // The failed load of the configuration marks the cloud as unreachable, and this must happen
    // before the session fails: the wait is chosen at that moment.
    await newest()
      .options.config()
      .catch(() => {})
    newest().fail()
    await clock.advance(MINUTE / 2)
    expect(sessions).toHaveLength(count)
  }
  // Four sessions started, but the status changed just twice: at the first start and at the first
  // failure. Later tries leave it as it is.
  expect(events.map((event) => event.kind === 'status' && event.on)).toEqual([null, false])
  config.mockResolvedValue({})
  await newest().options.config()
  // The failures without a network have not doubled the wait, so it is still at its first length.
  expect(await waitAfterFailure()).toBe(5)
})

test("another account inherits neither the former one's wait nor its length", async () => {
  const { newest, signIn, waitAfterFailure } = setUp()
  await waitAfterFailure()
  // Leaves a retry of ten minutes pending; the new account must start at once and not wait for it.
  newest().fail()
  signIn('ben')
  expect(newest().options.userId).toBe('ben')
  expect(await waitAfterFailure()).toBe(5)
})

test.each(['sign-out', 'stop'])('a %s cancels the retry', async (how) => {
  const { live, clock, newest, signIn } = setUp()
  newest().fail()
  if (how === 'stop') await live.stop()
  else signIn(null)
  expect(clock.waiting).toBe(0)
})

test('only turning on or off has everything read again, and a sign-out ends watches without a word', async () => {
  const { live, newest, events, rows, signIn } = setUp()
  live.watch('w', MESSAGES)
  // Changes the direct text while the session is still starting. This gives a status event, but no
  // table is read again.
  newest().options.onDirectText?.(true, true)
  expect(rows).toEqual([])
  await newest().run()
  expect(rows).toEqual(['ai_requests', 'messages', 'room_members', 'room_approvals', 'documents'])

  signIn(null)
  // The ended session reports once more; neither an event nor a signal may follow.
  newest().options.onDirectText?.(true, true)
  expect(events).toEqual([
    { kind: 'status', on: null, directText: false },
    { kind: 'status', on: null, directText: true },
    { kind: 'status', on: true, directText: true },
    { kind: 'status', on: false, directText: false },
  ])
  // Five tables when the session turned on and five when it turned off.
  expect([rows.length, newest().subscriptions.size]).toEqual([10, 0])
  expect(newest().session.close).toHaveBeenCalledOnce()
})

test('a watch replaces the one of its id, and the 65th is refused after its call has returned', async () => {
  const { live, clock, newest, events } = setUp()
  events.length = 0
  live.watch('w0', MESSAGES)
  const [replaced] = newest().subscriptions
  // The first round replaces w0, so w0 to w63 fill the 64 places and w64 is one too many.
  for (let count = 0; count <= 64; count++) live.watch(`w${count}`, MESSAGES)
  replaced?.batch([])
  expect(events).toEqual([])
  // Lets the queued microtask run, which reports the refusal.
  await clock.advance(0)
  expect(events).toEqual([{ kind: 'error', watch: 'w64', error: 'too_many_watches' }])
  expect(newest().subscriptions.size).toBe(64)
})

test("a send is checked; the application's own note may name a file that looks like a call of the AI", async () => {
  const { live, newest } = setUp()
  // Before the session is ready, direct text is off, so even a plain text is refused.
  await expect(live.send('room', '안녕', 'id')).rejects.toThrow('direct_text_off')
  await newest().run()
  const files = [{ name: 'a', size: 1, type: 'b', key: 'c' }]
  await expect(live.send('room', '', 'id', { files })).rejects.toThrow('room_files_off')
  await expect(live.send('room', '@ai 요약.pdf', 'id')).rejects.toThrow('mentions_ai')
  expect(await live.send('room', '@ai 요약.pdf', 'id', { note: true })).toEqual({ id: 'id' })
})
