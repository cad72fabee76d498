import type { RoomFileRequest } from '@pelmoria/contract'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PutFile } from '../client/put-room-file'
import { ACK_TIMEOUT_MS, Outbox } from './outbox'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const FILES = [new File(['123'], 'a.pdf'), new File(['4'], 'b.pdf')]

const start = () => {
  const outbox = new Outbox(() => false)
  const acks: (() => void)[] = []
  const live = {
    send: vi.fn(async (_room: string, _body: string, id = 'm1') => ({
      id,
      acked: new Promise<void>((resolve) => acks.push(resolve)),
    })),
    fileUploads: vi.fn(async (_room: string, _id: string, files: RoomFileRequest[]) => ({
      files: files.map((file) => ({ ...file, key: file.name })),
      uploads: files.map(() => ({ url: '', headers: {} })),
    })),
  }
  const ack = (index: number) => {
    acks[index]?.()
    return vi.advanceTimersByTimeAsync(0)
  }
  return { outbox, live, ack, entry: () => [...outbox.state.entries.values()][0] }
}

test('an unconfirmed message fails, goes again under its id, and leaves with the latest confirmation', async () => {
  const { outbox, live, ack, entry } = start()
  await outbox.sendDirect(live, 'room', '안녕')
  await vi.advanceTimersByTimeAsync(ACK_TIMEOUT_MS)
  expect(entry()).toMatchObject({ state: 'failed', try: 1 })

  await outbox.retry(live, 'm1')
  expect(live.send).toHaveBeenLastCalledWith('room', '안녕', 'm1', undefined)
  await ack(0)
  expect(entry()).toMatchObject({ state: 'pending', try: 2 })
  await vi.advanceTimersByTimeAsync(ACK_TIMEOUT_MS)
  await ack(1)
  expect(entry()).toBeUndefined()
})

test('progress counts bytes; one failed upload stops the others, whose progress no longer revives the message', async () => {
  const { outbox, live, entry } = start()
  const uploads: { moved: (share: number) => void; signal?: AbortSignal; fail: (error: Error) => void }[] = []
  const put: PutFile = (_slot, _file, moved, signal) =>
    new Promise((_, fail) => uploads.push({ moved, signal, fail }))
  const delivered = outbox.sendFiles(live, 'room', '', FILES, put)
  await vi.advanceTimersByTimeAsync(0)
  uploads[1]?.moved(1)
  expect(entry()?.files).toMatchObject({ progress: 0.25, metas: [{ key: 'a.pdf' }, { key: 'b.pdf' }] })

  uploads[1]?.fail(new Error('upload_failed'))
  expect(await delivered).toBe(false)
  uploads[0]?.moved(1)
  expect(uploads[0]?.signal?.aborted).toBe(true)
  expect(entry()).toMatchObject({ state: 'failed', files: { progress: undefined } })
  expect(live.send).not.toHaveBeenCalled()
})

test('files of a message that the room already has count as delivered', async () => {
  const { outbox, live, entry } = start()
  live.fileUploads.mockRejectedValue(new Error('message_exists'))
  expect(await outbox.sendFiles(live, 'room', '', FILES)).toBe(true)
  expect(entry()).toBeUndefined()
})

test('a message that is given up during its upload is not sent', async () => {
  const { outbox, live, entry } = start()
  const put: PutFile = (_slot, _file, _moved, signal) =>
    new Promise((_, fail) => signal?.addEventListener('abort', () => fail(new Error('upload_aborted'))))
  const delivered = outbox.sendFiles(live, 'room', '', FILES, put)
  await vi.advanceTimersByTimeAsync(0)
  expect([outbox.drop(String(entry()?.id)), await delivered, entry()]).toEqual([true, false, undefined])
  expect(live.send).not.toHaveBeenCalled()
})
