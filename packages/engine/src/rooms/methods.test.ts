/*
 * Runs the room handlers against a real room server built over a stubbed `rpc` and a live object
 * that has nothing but a `send` spy. Calls go through the table that `setUp` builds, so a refusal
 * shows that the handler's own checks threw. The other tests cover the signed-out answers, the
 * wording of server errors and the exact arguments that reach `send`.
 */
import { clientMessageId, type MethodName, ROOM_SERVER_DOWN, SIGN_IN_FIRST } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { createRoomServer } from './create-room-server'
import { roomLiveMethods, roomMethods } from './methods'
import type { RoomLive } from './room-live'

/**
 * One id serves as person, room and message, since the handlers check only its form.
 */
const id = clientMessageId()
const IDS = { roomId: id, messageId: id }
const TEXT = { roomId: id, id, body: '안녕' }
const IMAGE = { type: 'image/png', data: 'AAAA', w: 1, h: 1 }
const FILE = { name: 'a', size: 1, type: 'b', key: `rooms/${id}/${id}/0` }

const setUp = (user: string | null = id) => {
  const send = vi.fn()
  // Any other live method would fail with a TypeError, whose message matches no expected code.
  const live = { send } as unknown as RoomLive
  const server = createRoomServer({ rpc: async (fn) => fn, userId: () => user, pcId: () => null, live })
  const methods: Record<string, (params: never) => unknown> = {
    ...roomMethods(server),
    ...roomLiveMethods(server),
  }
  // Being async, it turns a synchronous throw, as from `rooms.live.send`, into a rejection that
  // `rejects` can check.
  return { send, call: async (method: MethodName, params: object) => methods[method]?.(params as never) }
}

// The last case leaves out `messageId`: only an explicit null means "no message", so undefined is
// checked as an id and refused.
test.each<[MethodName, object, string]>([
  ['rooms.call', { fn: 'ai_claim' }, 'unknown room function: ai_claim'],
  ['rooms.live.watch', { watch: 'a b', what: 'rooms' }, 'bad_watch'],
  ['rooms.live.watch', { watch: 'w', what: 'everything' }, 'bad_watch'],
  ['rooms.live.watch', { watch: 'w', what: 'messages', roomId: `${id}/reads` }, 'bad_id'],
  ['rooms.live.watch', { watch: 'w', what: 'presence', userIds: Array(501).fill(id) }, 'bad_ids'],
  ['rooms.live.watch', { watch: 'w', what: 'presence', userIds: ['..'] }, 'bad_id'],
  ['rooms.live.send', { ...TEXT, id: 'AAAAAAAA-AAAA-AAAA-AAAA-AAAAAAAAAAAA' }, 'bad_id'],
  ['rooms.live.send', { ...TEXT, body: '' }, 'bad_body'],
  ['rooms.live.send', { ...TEXT, body: '가'.repeat(20_001) }, 'bad_body'],
  ['rooms.live.send', { ...TEXT, images: [] }, 'bad_images'],
  ['rooms.live.send', { ...TEXT, images: [IMAGE], files: [FILE] }, 'bad_files'],
  ['rooms.live.send', { ...TEXT, files: [{ ...FILE, key: 'elsewhere' }] }, 'bad_files'],
  ['rooms.live.fileUploads', { ...IDS, files: [null] }, 'bad_files'],
  ['rooms.live.fileUrl', { ...IDS, index: 10 }, 'bad_index'],
  ['rooms.live.image', { ...IDS, index: 4 }, 'bad_index'],
  ['rooms.live.read', { roomId: id }, 'bad_id'],
])('%s refuses case %#', async (method, params, error) => {
  // An Error object makes the whole message count. A string would match a part of it, and
  // "bad_ids" would then pass for "bad_id".
  await expect(setUp().call(method, params)).rejects.toThrow(new Error(error))
})

test('signed out, nothing reaches the cloud', async () => {
  const { call } = setUp(null)
  expect(await call('rooms.me', {})).toEqual({ userId: null, pcId: null })
  await expect(call('rooms.call', { fn: 'room_list' })).rejects.toThrow(SIGN_IN_FIRST)
  await expect(call('rooms.live.send', TEXT)).rejects.toThrow('rooms_live_unavailable')
})

// A 400 keeps the server's text. A 429, and an error without a status, which counts as 500, become
// the connection message.
test.each([
  [Object.assign(new Error('document_conflict'), { status: 400 }), 'document_conflict'],
  [Object.assign(new Error('rpc_429'), { status: 429 }), ROOM_SERVER_DOWN],
  [new TypeError('fetch failed'), ROOM_SERVER_DOWN],
])('after %s the person reads: %s', async (error, shown) => {
  const rpc = () => Promise.reject(error)
  const methods = roomMethods(createRoomServer({ rpc, userId: () => id, pcId: () => null }))
  await expect(methods['rooms.call']({ fn: 'room_list' })).rejects.toThrow(shown)
})

test("a page can neither set a reply target nor pass its text off as the application's note", async () => {
  const { call, send } = setUp()
  await call('rooms.live.send', { ...TEXT, replyTo: id, note: true })
  // The handler passes `images` and `files` as undefined, which `toEqual` treats as absent; a
  // `replyTo` or `note` would show up here.
  expect(send.mock.calls).toEqual([[id, TEXT.body, id, {}]])
})
