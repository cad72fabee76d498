/*
 * Runs the attachment store against real temporary folders, so the tests can check what lies on
 * disk as well as what is returned. Each store test opens its own store and moves uploads through
 * the same begin, chunk and take calls that a page makes. Refusals are matched against the shared
 * copy texts, which shows which rule refused and not merely that something threw.
 */
import { existsSync, readdirSync, readFileSync, symlinkSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { ATTACHMENT_COPY } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempFolder } from '../../testing/temp-db'
import { AttachmentStore, type StoredFile } from './attachment-store'
import { filesNote } from './texts'

const base64 = (text: string): string => Buffer.from(text).toString('base64')
const hello = { name: '인사.txt', mediaType: 'text/plain', size: 5 }
/**
 * Matches the time for which the store keeps a silent upload. If that time grows, this must grow
 * too, or the sweep test no longer passes the limit.
 */
const DAY_MS = 24 * 60 * 60_000

const openStore = () => {
  const folder = tempFolder()
  // The store compares this clock with file times, which come from the system.
  const clock = new FakeClock(Date.now())
  const store = new AttachmentStore(folder, clock)
  // Sends the whole text as one piece from offset 0. A text shorter than `size` leaves the upload
  // unfinished: 'he' is 2 of 5 bytes.
  const upload = (file: typeof hello, text: string): string => {
    const { id } = store.beginUpload(file)
    store.chunkUpload({ id, offset: 0, data: base64(text) })
    return id
  }
  return { store, folder, clock, upload }
}

const asTaken = (files: StoredFile[]) => files

test('pictures and files come back by their ids until they are removed', async () => {
  const { store, folder } = openStore()
  const image = { mediaType: 'image/webp', data: base64('picture') }
  const saved = store.save(image)
  const { ref, path } = store.saveFile({ name: '../a.txt', mediaType: 'text/plain', data: base64('hello') })
  expect(store.read(saved.id)).toEqual(image)
  expect(ref).toMatchObject({ name: 'a.txt', mediaType: 'text/plain', size: 5 })
  expect(readFileSync(path, 'utf8')).toBe('hello')
  // The type does not come back, because only the name and the bytes of a file are kept on disk.
  expect(await store.readFile(ref.id)).toEqual({ name: 'a.txt', mediaType: '', data: base64('hello') })

  for (const id of [saved.id.toUpperCase(), '..', `../${saved.id}`, 7, ref.id])
    expect(store.read(id)).toBeNull()
  // Joined to the files folder, '..' would be the store's own folder and '.' would be all files,
  // so both must be dropped before anything is deleted.
  store.remove(['..', '.', saved.id, ref.id])
  expect(existsSync(folder)).toBe(true)
  expect([store.read(saved.id), await store.readFile(ref.id)]).toEqual([null, null])
})

test('a file that is too large for a page stays at the PC', async () => {
  const { store } = openStore()
  const { ref, path } = store.saveFile({ name: 'big', mediaType: '', data: '' })
  // One byte more than 100 MiB. Truncating upwards gives the file that size without building its
  // content in memory.
  truncateSync(path, 104_857_601)
  await expect(store.readFile(ref.id)).rejects.toThrow(ATTACHMENT_COPY.fileTooBigToOpen)
})

test('an upload takes its pieces in order, and a repeated one once', () => {
  const { store } = openStore()
  const { id } = store.beginUpload(hello)
  const piece = (offset: number, text: string) => store.chunkUpload({ id, offset, data: base64(text) })
  expect(piece(0, 'hel')).toEqual({ received: 3 })
  expect(piece(0, 'hel')).toEqual({ received: 3 })
  // With 3 of 5 bytes received, these overlap the received part, leave a gap, run to byte 6, and
  // start below zero.
  for (const [offset, text] of [
    [1, 'ello'],
    [4, 'o'],
    [3, 'lo!'],
    [-1, 'x'],
  ] as const) {
    expect(() => piece(offset, text)).toThrow(ATTACHMENT_COPY.uploadBroken)
  }
  expect(piece(3, 'lo')).toEqual({ received: 5 })

  const [file] = store.takeUploads([id], asTaken)
  expect(file?.ref).toMatchObject(hello)
  expect(readFileSync(String(file?.path), 'utf8')).toBe('hello')
  expect(() => piece(5, '')).toThrow(ATTACHMENT_COPY.uploadUnknown)
})

test('uploads are taken together or not at all', () => {
  const { store, upload } = openStore()
  const done = upload(hello, 'hello')
  const half = upload(hello, 'he')
  // The refusal comes before any file is moved, which is why `done` can still be taken at the end.
  expect(() => store.takeUploads([done, half], asTaken)).toThrow(ATTACHMENT_COPY.uploadUnfinished)
  expect(() => store.takeUploads([done, '../files'], asTaken)).toThrow(ATTACHMENT_COPY.uploadUnknown)
  store.abortUpload('..')
  store.abortUpload(half)
  expect(store.takeUploads([done], asTaken)).toHaveLength(1)
})

test('uploads are limited in size and number until the forgotten ones are swept', async () => {
  const { store, folder, clock, upload } = openStore()
  expect(() => store.beginUpload({ ...hello, size: 524_288_001 })).toThrow('500MB')
  expect(() => store.beginUpload({ ...hello, size: -1 })).toThrow(ATTACHMENT_COPY.fileBad)
  for (let i = 0; i < 20; i++) upload(hello, 'he')
  expect(() => store.beginUpload(hello)).toThrow(ATTACHMENT_COPY.uploadTooMany)
  await clock.advance(DAY_MS + 60_000)
  // A link to itself makes the sweep's file check throw. The sweep must pass over it and still
  // delete the twenty old uploads, so the link and the new upload remain.
  const unreadable = join(folder, 'uploads', 'loop')
  symlinkSync(unreadable, unreadable)
  store.beginUpload(hello)
  expect(readdirSync(join(folder, 'uploads'))).toHaveLength(2)
})

test('the agent is told where the files lie', () => {
  const ref = { id: '1', name: 'a.csv', mediaType: '', size: 3 }
  expect(filesNote([])).toBe('')
  expect(filesNote([{ ref, path: '/data/a.csv' }])).toBe(
    '\n\n[첨부 파일] 사용자가 이 메시지에 파일 1개를 첨부했어요. 이 PC의 아래 경로에 있으니 Read 같은 도구로 열어 보세요.\n- a.csv (형식 모름, 3 bytes): /data/a.csv',
  )
})
