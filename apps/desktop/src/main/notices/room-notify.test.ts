/*
 * Drives the room notifier through a fake server and compares the `title | body` strings it shows.
 * The fake reads the mutable `state` on each call, so a test can hold up reads, make them fail or
 * switch the account after the notifier exists.
 */
import { setImmediate as settled } from 'node:timers/promises'
import type { RoomMessageView, RoomTable } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createRoomNotify, type NoticedRooms } from './room-notify'

const JUN = { userId: 'jun', name: '준' }
const ago = (seconds: number) => new Date(Date.now() - seconds * 1000).toISOString()

const setUp = async () => {
  const state = { userId: 'me', looking: false, hold: Promise.resolve(), reads: 0, failures: 0 }
  // An hour is older than any message added below, so only the ten-minute limit silences the one
  // of 601 seconds.
  const rooms = [{ id: 'r', name: '빵집', lastMessageAt: ago(3600) }]
  const messages: Partial<RoomMessageView>[] = []
  const shown: string[] = []
  const call = async (fn: string) => {
    if (fn === 'room_list') return [...rooms]
    if (fn === 'room_members') return [JUN]
    state.reads++
    if (state.failures-- > 0) throw new Error('rpc_429')
    // Copied when the read begins: messages added while `hold` is pending are missing here, and
    // only another read finds them.
    const answer = [...messages]
    return state.hold.then(() => answer)
  }
  const notify = createRoomNotify({
    server: { me: () => ({ userId: state.userId, pcId: null }), call: call as NoticedRooms['call'] },
    enabled: () => true,
    looking: () => state.looking,
    show: ({ title, body }) => shown.push(`${title} | ${body}`),
  })
  const changed = (table: RoomTable = 'messages', roomId = 'r') => {
    notify.onChange({ table, roomId })
    // A setImmediate runs after the pending promise callbacks, so a read that nothing holds up has
    // finished by then.
    return settled()
  }
  const add = (message: Partial<RoomMessageView>) => {
    const n = messages.length
    messages.push({ id: `m${n}`, kind: 'text', author: JUN, body: '', createdAt: ago(60 - n), ...message })
  }
  await settled()
  return { state, rooms, shown, add, changed }
}

test.each<[Partial<RoomMessageView>, string?]>([
  [{ body: '**오늘** 봬요' }, '준: 오늘 봬요'],
  [{ images: 2 }, '준: 사진 2장'],
  [{ author: { userId: 'jun', name: '' } }, '준: 파일'],
  [{ author: { userId: 'gone', name: '' }, images: 1 }, '팀원: 사진'],
  [{ kind: 'document', body: 'x', document: { id: 'd', title: '회의록' } }, '준: 회의록'],
  [{ kind: 'ai', author: null, body: '답', meta: { callerUserId: 'me' } }, 'AI: 답'],
  [{ kind: 'ai', author: null, body: '답', meta: { callerUserId: 'jun' } }],
  [{ author: { userId: 'me', name: '나' } }],
  [{ kind: 'system' }],
  [{ createdAt: ago(601) }],
])('the message %j is notified as %s', async (message, body) => {
  const { shown, add, changed } = await setUp()
  add(message)
  await changed()
  await changed()
  expect(shown).toEqual(body ? [`빵집 | ${body}`] : [])
})

test('changes during a read cause one more, whose messages are one notification', async () => {
  const { state, shown, add, changed } = await setUp()
  let release = () => {}
  state.hold = new Promise((resolve) => {
    release = resolve
  })
  await changed()
  // The first read hangs with an empty answer. These changes only set its repeat flag, so one
  // further read finds all three.
  for (const body of ['하나', '둘', '셋']) {
    add({ body })
    await changed()
  }
  release()
  await settled()
  expect(shown).toEqual(['빵집 | 준: 셋 (외 2개)'])
  expect(state.reads).toBe(2)
})

test('a message is notified although the cloud was busy at first', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { state, shown, add, changed } = await setUp()
  // The notifier tries three times, 5 seconds apart, so two failures are the most it can survive.
  state.failures = 2
  add({ body: '지금 통화돼요?' })
  await changed()
  for (let tries = 0; tries < 2; tries++) await vi.advanceTimersByTimeAsync(5000)
  await settled()
  expect(shown).toEqual(['빵집 | 준: 지금 통화돼요?'])
})

test('what the person saw in the room stays silent, and so does the first look at a new room', async () => {
  const { state, rooms, shown, add, changed } = await setUp()
  state.looking = true
  add({ body: '본 말' })
  await changed()
  state.looking = false
  await changed()
  // The first read of an unknown room only records the time of m0. The message added next is about
  // a second newer, so the later read shows it alone.
  await changed('messages', 'new')
  rooms.push({ id: 'new', name: '새 방', lastMessageAt: ago(0) })
  add({ body: '새 말' })
  await changed('messages', 'new')
  expect(shown).toEqual(['새 방 | 준: 새 말'])
})

test('a read for one account shows nothing to the next', async () => {
  const { state, shown, add, changed } = await setUp()
  add({ body: '비밀' })
  // Switches the account while the read is held. The `documents` change starts no read but
  // replaces the cache, which makes the held read end silently.
  state.hold = settled().then(() => {
    state.userId = 'other'
    return changed('documents')
  })
  await changed()
  await state.hold
  await settled()
  expect(shown).toEqual([])
})
