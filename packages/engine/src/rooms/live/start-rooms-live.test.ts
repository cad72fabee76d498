import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { clientMessageId, type LiveRoomEntry } from '@pelmoria/contract'
import { startCloud } from '@pelmoria/stand-ins/cloud'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import type {
  ClientConfig,
  Emulators,
  LiveSession,
  LiveSessionOptions,
  MessageHandlers,
} from './live-session'
import { startRoomsLive } from './start-rooms-live'

const [ANN, BEN] = ['ann@example.com', 'ben@example.com']
/**
 * Without a `databaseURL` the client has no presence. Tests that need it pass their own
 * `firebase`.
 */
const ON: ClientConfig = {
  firebase: { apiKey: 'key', projectId: 'stand-in', databaseURL: null },
  rooms: { directText: true, files: true },
}

const setUp = async () => {
  const cloud = await startCloud()
  const clock = new FakeClock(Date.now())
  const log = vi.fn()
  // Vitest runs these callbacks in reverse order, so the sessions started later close before their
  // cloud does.
  onTestFinished(() => cloud.close())
  // Returns a function, as the session asks for a new token at each sign-in.
  const tokenOf = (email: string) => async () => {
    const { userId } = cloud.accounts.user(email)
    return { token: cloud.rooms.customTokens.issue(userId).token, userId }
  }
  const start = (email: string, options?: Partial<LiveSessionOptions>) => {
    const { userId } = cloud.accounts.user(email)
    const emulators = cloud.config.roomEmulators
    const session = startRoomsLive({
      userId,
      config: async () => ON,
      token: tokenOf(email),
      emulators,
      clock,
      log,
      ...options,
    })
    onTestFinished(() => session.close())
    return session
  }
  return { cloud, clock, log, tokenOf, start, roomId: cloud.rooms.create('빵집', ANN, BEN) }
}

test("another person's token fails the start, and a waiting listener hears of it", async () => {
  const { start, tokenOf, log, roomId } = await setUp()
  // The token is valid but carries the other person's id, so the sign-in itself works and the
  // comparison of the claim with `userId` fails.
  const session = start(ANN, { token: tokenOf(BEN) })
  const error = vi.fn()
  session.subscribe(roomId, { batch: vi.fn(), error })
  await expect(session.recent(roomId)).rejects.toThrow('rooms_live_unavailable')
  expect(log.mock.calls).toEqual([
    [{ message: 'rooms live off', why: 'start', error: 'no pelmoria_uid claim' }],
  ])
  // No polling is needed: the subscription waited for `ready` before `recent` did, so its error
  // handler ran first.
  expect(error).toHaveBeenCalledWith(new Error('rooms_live_unavailable'))
})

test('the session follows the configuration, outlives a failed reading, and fails silently when switched off', async () => {
  const { start, clock, log, roomId } = await setUp()
  // One reading at the start, then one for each minute below. The rejected second reading keeps
  // the switches, the third turns them off, and the fourth has no `firebase`, which ends the
  // session.
  const config = vi
    .fn<LiveSessionOptions['config']>()
    .mockResolvedValueOnce(ON)
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValueOnce({ ...ON, rooms: { directText: false, files: false } })
    .mockResolvedValueOnce({ ...ON, firebase: null })
  const session = start(ANN, { config })
  const [failed, error] = [vi.fn(), vi.fn()]
  session.onFailed(failed)
  session.subscribe(roomId, { batch: vi.fn(), error })
  session.onTyping(roomId, vi.fn())
  await session.ready
  for (const state of [
    [true, false],
    [false, false],
    [false, true],
  ]) {
    await clock.advance(60_000)
    expect([session.directText(), session.failed()]).toEqual(state)
  }
  await expect(session.markRead(roomId, null)).rejects.toThrow('rooms_live_unavailable')
  expect(log.mock.calls).toEqual([[{ message: 'rooms live off', why: 'server-off' }]])
  // The end of the session removes a running listener without calling its `error`; only `onFailed`
  // hears of it. The typing check and the repeated reading of the configuration must leave no
  // timer behind.
  expect([failed.mock.calls.length, error.mock.calls.length, clock.waiting]).toEqual([1, 0, 0])
})

test('typing is written at most every three seconds, at once after a send, and runs out by itself', async () => {
  const { cloud, start, clock, roomId } = await setUp()
  const [ann, ben] = [start(ANN), start(BEN)]
  const { userId } = cloud.accounts.user(ANN)
  let writes = 0
  cloud.rooms.documents.onCommit((paths) => {
    if (paths[0]?.includes('/typing/')) writes++
  })
  const writesAfter = async (...marks: boolean[]) => {
    for (const on of marks) ann.typing(roomId, on)
    await ann.markRead(roomId, null) // confirmed after the typing marks, since writes keep their order
    return writes
  }
  // The first `false` has no earlier mark to take back and writes nothing. The first `true`
  // writes, and the second comes too soon.
  expect(await writesAfter(false, true, true)).toBe(1)
  // Exactly 3000 ms is enough, since only a shorter distance is skipped.
  await clock.advance(3000)
  expect(await writesAfter(true, true)).toBe(2)
  await ann.send(roomId, '안녕')
  // Two more writes: the send takes the typing mark back, and because it also forgets the time of
  // the last mark, the next `true` need not wait.
  expect(await writesAfter(true)).toBe(4)

  const typing = vi.fn()
  ben.onTyping(roomId, typing)
  await expect.poll(() => typing.mock.lastCall).toEqual([[userId]])
  // Covers the eight seconds of a mark and one more check, which comes every two seconds.
  await clock.advance(10_000)
  expect(typing.mock.lastCall).toEqual([[]])
})

test('whoever types with a clock that is ahead stops typing after eight seconds too', async () => {
  const { cloud, start, clock, roomId } = await setUp()
  const { userId } = cloud.accounts.user(BEN)
  // Puts `until` about five minutes ahead of the session's clock. If the session relied on it
  // alone, the mark would outlast the ten seconds below; the session caps it at its own time plus
  // the usual duration.
  cloud.settings.roomClockShiftMs = 5 * 60_000
  const until = cloud.rooms.documents.tick()
  cloud.rooms.documents.commit([{ path: `rooms/${roomId}/typing/${userId}`, data: { until } }])
  const typing = vi.fn()
  start(ANN).onTyping(roomId, typing)
  await expect.poll(() => typing.mock.lastCall).toEqual([[userId]])
  await clock.advance(10_000)
  expect(typing.mock.lastCall).toEqual([[]])
})

/**
 * ISO times of one format sort as text in the order of time, so `<` can compare them.
 */
const isoOf = (time: unknown): string => (time as { iso: string }).iso

/**
 * `send` resolves before the store confirms the message. Returning `acked` from an async function
 * makes the caller wait for that too.
 */
const sendAndConfirm = async (session: LiveSession, roomId: string) =>
  (await session.send(roomId, '퇴근해요')).acked

test.each<[string, (session: LiveSession, roomId: string) => Promise<unknown>, news: boolean]>([
  ['read mark', (session, roomId) => session.markRead(roomId, null), true],
  ['message', sendAndConfirm, true],
  ['message', sendAndConfirm, false],
])('a %s that waited for the network leaves unread what came meanwhile', async (_, read, news) => {
  const { cloud, start, clock, roomId } = await setUp()
  const say = (body: string) => cloud.rooms.call(BEN, 'room_send', { room: roomId, body })
  const session = start(ANN)
  const rooms = vi.fn<(rooms: LiveRoomEntry[]) => void>()
  session.onRooms(rooms)
  const entry = () => rooms.mock.lastCall?.[0][0]
  say('금요일')
  // The first message must have arrived before the network goes, or there would be nothing to mark
  // as read.
  await expect.poll(() => entry()?.lastMessageAt).toBeTruthy()
  cloud.rooms.setStoreOffline(true)
  const arrived = read(session, roomId)
  // The session shows its own waiting write at once, which proves that the write was queued before
  // the second message is sent.
  await expect.poll(() => entry()?.hasRead).toBe(true)
  await clock.advance(2 * 24 * 60 * 60_000)
  if (news) say('일요일')
  cloud.rooms.setStoreOffline(false)
  await arrived
  // `recent` asks the server and not the cache, so it succeeds only when the connection is back.
  await expect.poll(() => session.recent(roomId).catch(() => null)).toBeTruthy()
  const { userId } = cloud.accounts.user(ANN)
  const time = (path: string, field: string) => cloud.rooms.documents.get(path)?.data[field]
  const isUnread = () =>
    isoOf(time(`rooms/${roomId}/reads/${userId}`, 'at')) < isoOf(time(`rooms/${roomId}`, 'lastMessageAt'))
  // Polled because a sent message corrects its read time after `acked`, without making the caller
  // wait. The row without news guards the other direction: a correction must not make the person's
  // own message unread.
  await expect.poll(isUnread).toBe(news)
})

test('a session without a network closes, with a send still waiting', async () => {
  const { cloud, start, roomId } = await setUp()
  // The database address adds presence, so `close` must also cope with that connection being gone.
  const firebase = { apiKey: 'key', projectId: 'stand-in', databaseURL: 'https://stand-in.firebaseio.com' }
  const session = start(ANN, { config: async () => ({ ...ON, firebase }) })
  await session.ready
  await cloud.close()
  await session.send(roomId, '안녕')
  // `send` has returned although nothing confirmed the write, so it still counts as pending.
  expect(session.pending()).toBe(1)
  await session.close()
  await expect(session.send(roomId, '안녕')).rejects.toThrow('rooms_live_unavailable')
})

test('a room that is opened without a network is not called empty before the store has said so', async () => {
  const { cloud, start, roomId } = await setUp()
  const session = start(ANN)
  await session.ready
  cloud.rooms.setStoreOffline(true)
  const [batch, rooms] = [vi.fn(), vi.fn()]
  session.subscribe(roomId, { batch, error: vi.fn() })
  session.onRooms(rooms)
  // The empty room list shows that the store client has already answered from its cache. Only then
  // does the silence of `batch` below mean anything.
  await expect.poll(() => rooms.mock.calls).toEqual([[[]]])
  expect(batch).not.toHaveBeenCalled()
  cloud.rooms.setStoreOffline(false)
  await expect.poll(() => batch.mock.lastCall).toEqual([[]])
})

/** A proxy to a server. `die` breaks its connections as a sleep does: nothing arrives any more, and sending fails. */
const breakableProxy = async (address: string) => {
  const ends: [near: Socket, far: Socket][] = []
  const server = createServer((near) => {
    const far = connect(Number(address.split(':')[1]), '127.0.0.1')
    // A socket error without a listener would be thrown and end the test run.
    for (const end of [near, far]) end.on('error', () => {})
    near.pipe(far).pipe(near)
    ends.push([near, far])
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void server.close())
  const die = () => {
    // `splice(0)` also empties the list, so connections made after this call stay intact.
    for (const [near, far] of ends.splice(0)) {
      // Bytes from the client no longer reach the server; the first one to arrive resets the
      // connection. Until then the client notices nothing, because `pipe` passes on an end but not
      // the destruction of `far`.
      near
        .unpipe(far)
        .on('data', () => near.resetAndDestroy())
        .resume()
      far.destroy()
    }
  }
  return { address: `127.0.0.1:${(server.address() as AddressInfo).port}`, die }
}

test('messages come again after a sleep in which the line died unnoticed', async () => {
  const { cloud, start, roomId } = await setUp()
  const emulators = cloud.config.roomEmulators as Emulators
  const proxy = await breakableProxy(emulators.store)
  // Presence is needed here: its callback is what makes the session reconnect the store.
  const firebase = { apiKey: 'key', projectId: 'stand-in', databaseURL: 'https://stand-in.firebaseio.com' }
  const session = start(ANN, {
    config: async () => ({ ...ON, firebase }),
    emulators: { ...emulators, store: proxy.address },
  })
  const batch = vi.fn<MessageHandlers['batch']>()
  session.subscribe(roomId, { batch, error: vi.fn() })
  await expect.poll(() => batch.mock.lastCall).toEqual([[]])
  proxy.die()
  cloud.rooms.call(BEN, 'room_send', { room: roomId, body: '안녕' })
  // The message above cannot arrive over the dead line. Losing presence leads the session to
  // switch the store's network off and on, and the new connection passes through the proxy, which
  // still accepts.
  await cloud.rooms.dropPresence()
  await expect.poll(() => batch.mock.lastCall?.[0].map(({ body }) => body)).toEqual(['안녕'])
})

test('documents that others wrote are not trusted', async () => {
  const { cloud, start, roomId } = await setUp()
  const { documents } = cloud.rooms
  // The first two have no usable kind or body and must vanish. The third is readable text, so it
  // stays, with its odd fields emptied or left out.
  const odd = [
    { kind: 'advert', body: 'unknown kind' },
    { kind: 'text', body: 7 },
    {
      kind: 'text',
      body: 'odd fields',
      images: 6,
      files: [{ name: 'a' }],
      meta: documents.tick(),
      author: 1,
    },
  ]
  // Each document gets a `createdAt`, because a query ordered by that field leaves out documents
  // without it, and they would be missing for the wrong reason.
  for (const data of odd) {
    const path = `rooms/${roomId}/messages/${clientMessageId()}`
    documents.commit([{ path, data: { ...data, createdAt: documents.tick() } }])
  }
  const known = { id: expect.any(String), roomId, createdAt: expect.any(String) }
  expect(await start(ANN).recent(roomId)).toEqual([
    { ...known, kind: 'text', body: 'odd fields', author: null, replyTo: null, meta: null },
  ])
})
