// Two complete engines with different accounts. They use the vendor's client library against the stand-in cloud.
import { createHash } from 'node:crypto'
import {
  clientMessageId,
  ROOM_FILE_BYTES,
  type RoomChange,
  type RoomFn,
  type UploadSlot,
} from '@pelmoria/contract'
import type { CloudSettings } from '@pelmoria/stand-ins/cloud'
import { expect, test } from 'vitest'
import { roomPc } from '../../../../test/support/room-pc'
import { holdAnswer, testCloud } from '../../../../test/support/test-cloud'

const [ANN, BEN] = ['ann@example.com', 'ben@example.com']
const PICTURE = {
  type: 'image/png',
  data: Buffer.from('not really a picture').toString('base64'),
  w: 4,
  h: 3,
}

/**
 * Starts a cloud with one room that both accounts belong to, and an engine for each account. The
 * settings are spread last, so a test can switch live rooms off.
 */
const team = async (settings?: Partial<CloudSettings>) => {
  const cloud = await testCloud({ liveRooms: true, ...settings })
  const roomId = cloud.rooms.create('빵집', ANN, BEN)
  const [ann, ben] = await Promise.all([roomPc(cloud, ANN), roomPc(cloud, BEN)])
  return { cloud, roomId, ann, ben }
}

type Pc = Awaited<ReturnType<typeof roomPc>>

/** Subscribes to a room's messages as a page does. An unconfirmed text ends in a question mark. */
const watchMessages = async (pc: Pc, roomId: string) => {
  const watch = await pc.watch({ what: 'messages', roomId })
  // Reads the newest batch only, and gives undefined until the first one arrives. That is what the
  // poll below waits for.
  const texts = () => watch.last('batch')?.messages.map(({ body, pending }) => body + (pending ? '?' : ''))
  await expect.poll(texts).toBeDefined()
  return { ...watch, texts }
}

test('an invited teammate sees typing, a message with its picture, and its deletion', async () => {
  const { cloud, ann, ben } = await team()
  const call = async <Answer>(pc: Pc, fn: RoomFn, args: object) =>
    (await pc.call('rooms.call', { fn, args })).result as Answer
  const { id: roomId } = await call<{ id: string }>(ann, 'room_create', { name: '새 방' })
  await call(ben, 'room_join', await call(ann, 'room_invite', { room: roomId, renew: false }))
  // Both watches open before the send. Ann's has to record the batch with the pending message,
  // which the confirmed one soon replaces.
  const [own, seen] = [await watchMessages(ann, roomId), await watchMessages(ben, roomId)]
  const typing = await ben.watch({ what: 'typing', roomId })

  await ann.call('rooms.live.typing', { roomId, on: true })
  await expect.poll(() => typing.last('typing')?.userIds).toEqual([ann.userId])
  const { id, acked } = await ann.send(roomId, '사진이에요', { images: [PICTURE] })
  // `acked` gives null for a confirmed message and the error text for a refused one.
  expect(await acked()).toBeNull()
  await expect.poll(() => seen.last('batch')?.messages).toMatchObject([{ id, author: ann.userId, images: 1 }])
  await expect.poll(() => typing.last('typing')?.userIds).toEqual([])
  // Searches the recorded events, because the latest batch may already hold the confirmed message.
  expect(own.events()).toContainEqual(
    expect.objectContaining({ messages: [expect.objectContaining({ pending: true })] }),
  )
  const picture = () => ben.call('rooms.live.image', { roomId, messageId: id, index: 0 })
  expect(await picture()).toEqual({ image: PICTURE })

  // Ben belongs to the room but did not write the message, so the store refuses his deletion.
  await expect(ben.call('rooms.live.delete', { roomId, messageId: id })).rejects.toThrow('permissions')
  await ann.call('rooms.live.delete', { roomId, messageId: id })
  await expect.poll(seen.texts).toEqual([])
  expect(await picture()).toEqual({ image: null })
  expect(cloud.rooms.messages(roomId)).toEqual([])
})

test('a lost answer, a dropped line and a restart leave every message once and in one order', async () => {
  const { cloud, roomId, ann, ben } = await team()
  const seen = await watchMessages(ben, roomId)
  await watchMessages(ann, roomId)
  // Each fault hits one write, and the message must still be confirmed. Whether a repeated write
  // left a second copy shows in the full list at the end.
  for (const fault of ['lose-answer', 'drop-line'] as const) {
    cloud.rooms.nextWrite(fault)
    expect(await (await ann.send(roomId, fault)).acked()).toBeNull()
  }

  cloud.rooms.nextWrite('refuse')
  const refused = await ann.send(roomId, 'refused')
  expect(await refused.acked()).toContain('permissions')
  // The refusal applies to one write, so the same message goes through under its old id.
  expect(await (await ann.send(roomId, 'refused', { id: refused.id })).acked()).toBeNull()

  cloud.rooms.setStoreOffline(true)
  const waiting = await ben.send(roomId, 'offline')
  await expect.poll(() => seen.texts()?.at(-1)).toBe('offline?')
  const unsent = await ann.send(roomId, 'restart')
  // Ann stops while the store is still offline, so "restart" is unconfirmed when her engine ends.
  // Ben's confirmation is awaited before she comes back, which puts "offline" ahead of "restart".
  ann.host.stop()
  await Promise.all([ann.host.rooms.live?.stop(), ann.engine.stop()])
  cloud.rooms.setStoreOffline(false)
  expect(await waiting.acked()).toBeNull()

  // The restarted PC does not know which messages have arrived, so it sends its last two again.
  const again = await roomPc(cloud, ANN, { dataDir: ann.dataDir })
  expect(await (await again.send(roomId, 'refused', { id: refused.id })).acked()).toBeNull()
  expect(await (await again.send(roomId, 'restart', { id: unsent.id })).acked()).toBeNull()

  // Eight sends make five messages: "refused" went out three times and "restart" twice, under the
  // same ids.
  const all = ['lose-answer', 'drop-line', 'refused', 'offline', 'restart']
  expect(cloud.rooms.messages(roomId).map(({ body }) => body)).toEqual(all)
  await expect.poll(seen.texts).toEqual(all)
  await expect.poll((await watchMessages(again, roomId)).texts).toEqual(all)
})

test('every watch of someone who is taken out hears "left" before its error, and the store refuses them', async () => {
  const { cloud, roomId, ann, ben } = await team()
  // Two watches of one room, because the ending must reach both and not just the first.
  const watches = [await watchMessages(ben, roomId), await watchMessages(ben, roomId)]
  await ann.call('rooms.call', { fn: 'room_remove_member', args: { room: roomId, who: ben.userId } })
  for (const { events } of watches) {
    // Batches are left out, as their number depends on timing. What remains must be exactly these
    // two events in this order, so that a page knows the reason before its watch fails.
    await expect
      .poll(() => events().flatMap(({ kind }) => (kind === 'batch' ? [] : kind)))
      .toEqual(['left', 'error'])
  }
  expect(await (await ben.send(roomId, '아직 있어요')).acked()).toContain('permissions')
  await expect(ben.host.rooms.live?.recent(roomId)).rejects.toThrow('permissions')
  expect(cloud.rooms.messages(roomId)).toEqual([])
})

test('the live page is the newest hundred, and an older page ends before a given message', async () => {
  const { cloud, roomId, ben } = await team()
  // The bodies are "0" to "204". The last one is sent after the watch has opened, so the live page
  // must also move on: it ends at "204" and starts at "105", which makes a hundred.
  const numbers = Array.from({ length: 205 }, (_, index) => String(index))
  for (const body of numbers.slice(0, -1)) cloud.rooms.call(ANN, 'room_send', { room: roomId, body })
  const seen = await watchMessages(ben, roomId)
  cloud.rooms.call(ANN, 'room_send', { room: roomId, body: '204' })
  await expect.poll(seen.texts).toEqual(numbers.slice(105))

  const older = async (before = '') =>
    (await ben.call('rooms.live.older', { roomId, before })).messages.map(({ body }) => body)
  // The live page begins with "105", so the page before it holds "5" to "104". The messages "0" to
  // "4" are left for a further page.
  expect(await older(seen.last('batch')?.messages[0]?.id)).toEqual(numbers.slice(5, 105))
  // An id that belongs to no message gives an empty page, not the newest one.
  expect(await older(clientMessageId())).toEqual([])
})

test('an own read mark has a time before the store confirms it', async () => {
  const { cloud, roomId, ben } = await team()
  cloud.rooms.call(ANN, 'room_send', { room: roomId, body: '읽어 주세요' })
  const rooms = await ben.watch({ what: 'rooms' })
  const entry = { id: roomId, lastMessageAt: expect.any(String) }
  await expect.poll(() => rooms.last('rooms')?.rooms).toEqual([{ ...entry, hasRead: false, readAt: null }])

  // While the store is offline, the mark exists only in Ben's own engine. The room must count as
  // read and have a time even so.
  cloud.rooms.setStoreOffline(true)
  // Awaiting this call would block the test. The empty catch keeps a late rejection from counting
  // as an unhandled error.
  ben.call('rooms.live.read', { roomId, messageId: null }).catch(() => {}) // never confirmed
  await expect
    .poll(() => rooms.last('rooms')?.rooms)
    .toEqual([{ ...entry, hasRead: true, readAt: expect.any(String) }])
})

test('presence comes back after a dropped connection, and ends with the sign-out', async () => {
  const { cloud, ann, ben } = await team()
  const presence = await ben.watch({ what: 'presence', userIds: [ann.userId] })
  const online = () => presence.last('presence')?.online
  await expect.poll(online).toEqual([ann.userId])
  await cloud.rooms.dropPresence()
  // The cloud's side is checked before Ben's view, which may still hold the value from before the
  // drop. Ann makes no call here: her engine has to connect again by itself.
  expect(cloud.rooms.online(ann.userId)).toBe(false)
  await expect.poll(() => cloud.rooms.online(ann.userId)).toBe(true)
  await expect.poll(online).toEqual([ann.userId])

  await ann.call('auth.signOut', {})
  await expect.poll(online).toEqual([])
  expect(ann.liveEvents().at(-1)).toEqual({ kind: 'status', on: false, directText: false })
})

test('a sign-in that the store no longer renews is made anew, and a message sent meanwhile arrives', async () => {
  const { cloud, roomId, ann, ben } = await team()
  const seen = await watchMessages(ben, roomId)
  await watchMessages(ann, roomId)
  // Holding both answers opens a time in which neither engine has its new token. Each engine has
  // asked once at its start, so four requests in total mean that both renewals are waiting.
  const tokens = [holdAnswer(cloud, '/firestore-token'), holdAnswer(cloud, '/firestore-token')]
  cloud.rooms.expireSignIns()
  await expect.poll(() => cloud.traffic.received('/firestore-token').length).toBe(4)
  // Not awaited yet, because the send may need the sign-in that is still held back, and the test
  // would then wait for itself.
  const sent = ann.send(roomId, '다시 왔어요')
  for (const { release } of tokens) release()
  expect(await (await sent).acked()).toBeNull()
  await expect.poll(seen.texts).toEqual(['다시 왔어요'])
})

test.each([true, false])(
  'the change feed tells of messages and calls of the AI; live rooms on: %s',
  async (liveRooms) => {
    const { cloud, roomId, ann } = await team({ liveRooms })
    expect(await ann.call('rooms.live.status', {})).toMatchObject({ on: liveRooms })
    const changes: RoomChange[] = []
    ann.host.rooms.onChange((change) => changes.push(change))
    // Both feeds report only what happens after they have opened.
    await expect
      .poll(() => {
        // The send is inside the poll, so that one of the repeated messages falls after the
        // opening, whenever that is.
        cloud.rooms.call(BEN, 'room_send', { room: roomId, body: '안녕' })
        return changes
      })
      .toContainEqual({ table: 'messages', roomId })

    await ann.call('rooms.call', { fn: 'room_send', args: { room: roomId, body: '@AI 도와줘' } })
    await expect.poll(() => changes).toContainEqual({ table: 'ai_requests', roomId })
    expect(await ann.host.rooms.claim()).toMatchObject([{ roomId, callerName: 'ann', text: '@AI 도와줘' }])
  },
)

/** Streams the same chunk again and again, so that the sender never has the whole file in memory. */
const put = ({ url, headers }: UploadSlot, piece: Buffer, times: number) => {
  const body = ReadableStream.from(Array.from({ length: times }, () => piece))
  // A stream does not tell its length, so it is stated here: a piece of 1 MiB taken 100 times
  // gives 104,857,600 bytes.
  const length = { 'content-length': String(piece.length * times) }
  // Node's fetch demands `duplex: 'half'` for a streamed body.
  return fetch(url, { method: 'PUT', headers: { ...headers, ...length }, body, duplex: 'half' })
}

test('a file of 100 MiB goes past the engines to the storage and back; one byte more is refused', async () => {
  const { cloud, roomId, ann, ben } = await team()
  const message = { roomId, messageId: clientMessageId() }
  const slots = (size: number) =>
    ann.call('rooms.live.fileUploads', { ...message, files: [{ name: '큰 파일.zip', size, type: '' }] })
  await expect(slots(ROOM_FILE_BYTES + 1)).rejects.toThrow('bad_files')

  const { files, uploads } = await slots(ROOM_FILE_BYTES)
  const [slot] = uploads as [UploadSlot]
  const piece = Buffer.alloc(1024 * 1024, '빵')
  // The slot was given for 100 MiB, so a body of 1 MiB is refused. The refusal does not use the
  // slot up, as the next line shows.
  expect((await put(slot, piece, 1)).status).toBe(400)
  expect((await put(slot, piece, 100)).status).toBe(200)
  expect(await (await ann.send(roomId, '', { id: message.messageId, files })).acked()).toBeNull()
  // Once the message is posted, its id takes no further uploads.
  await expect(slots(1)).rejects.toThrow('message_exists')

  const address = () => ben.call('rooms.live.fileUrl', { ...message, index: 0 })
  const { url, name } = await address()
  // Comparing hashes piece by piece avoids holding the file in memory on either side.
  const [sent, received] = [createHash('sha1'), createHash('sha1')]
  for (let count = 0; count < 100; count++) sent.update(piece)
  for await (const bytes of (await fetch(url)).body ?? []) received.update(bytes)
  expect([name, received.digest('hex')]).toEqual(['큰 파일.zip', sent.digest('hex')])

  // Moves the cloud's clock 30 days ahead, after which the file's address is no longer given out.
  cloud.settings.roomClockShiftMs = 30 * 24 * 60 * 60_000
  await expect(address()).rejects.toThrow('expired')
}, 120_000)
