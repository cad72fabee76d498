/*
 * Checks how `Attachments` reads, uploads, limits and hands over files, with a fake host and fake
 * readers in place of a connection and real media. Each upload stays open until the test ends or
 * fails it through `ends`; `settle` then lets the store react before `now` is checked. Each call
 * of `openAttachments` makes a new store, so the tests share no state.
 */
import type { ImageInput } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { UploadCancelled, UploadUnsupported } from '../../attachments'
import { Attachments, toMessageAttachments } from './attachments'

const MB = 1_000_000
/**
 * A plain object with just these fields stands in for a file, so a test can claim any size without
 * allocating it.
 */
const file = (name: string, type = '', size = 10) => ({ name, type, size }) as File
const picture = (name: string) => file(name, 'image/png', 10 * MB)
const clip = (name: string) => file(name, 'video/mp4', 40 * MB)
/**
 * Passes only the name to `make`, so that `file` keeps its default type and size.
 */
const several = (count: number, make: (name: string) => File) =>
  Array.from({ length: count }, (_, index) => make(String(index)))

const image = (data: string): ImageInput => ({ mediaType: 'image/png', data })

/** Files whose name begins with "bad" cannot be read. */
const fakeRead = async ({ name }: File) => {
  if (name.startsWith('bad')) throw new Error('unreadable')
  // Has the fields of both an image and a file, so one fake serves both readers.
  return { ...image(name), name }
}

/** Attachments whose uploads run until the test ends them. */
const openAttachments = () => {
  // In the order in which the uploads started, so `ends[1]` belongs to the second one.
  const ends: { end: (id: string) => void; fail: (error: unknown) => void; stopped: () => boolean }[] = []
  const dropped: string[] = []
  const attachments = new Attachments(
    {
      upload: (_, progress, stopped) =>
        new Promise((end, fail) => {
          // Reports progress before the promise is even returned, which works only because the
          // store adds the row before it starts the upload.
          progress(2 * MB)
          ends.push({ end, fail, stopped })
        }),
      dropUpload: (id) => dropped.push(id),
    },
    {
      toImageInput: fakeRead,
      toFileInput: fakeRead,
      videoFrames: async (clip, max = 0) => {
        await fakeRead(clip)
        // One frame per second from 0, so the number of pictures shows how many frames the store
        // asked for.
        const times = Array.from({ length: max }, (_, index) => index)
        return { images: times.map((time) => image(`${clip.name}@${time}`)), times, duration: max }
      },
    },
  )
  // A timer runs after the promise callbacks that are already queued, so the store has handled the
  // end of an upload by then.
  const settle = () => new Promise((resolve) => setTimeout(resolve))
  return { attachments, ends, dropped, settle, now: attachments.snapshot }
}

test('small files travel inside the message, larger ones ahead of it', async () => {
  const { attachments, ends, now, settle } = openAttachments()
  // As base64, 3 MB become 4,000,000 characters and 4 MB about 5,333,333; the limit lies between
  // them. The 10 MB picture is exempt, since images are made smaller.
  await attachments.add([picture('a'), file('b', '', 3 * MB), file('c', '', 4 * MB)])
  expect(now()).toMatchObject({
    images: [image('a')],
    files: [{ name: 'b' }],
    uploads: [{ name: 'c', sent: 2 * MB }],
  })
  expect(attachments.ready).toBe(false)
  ends[0]?.end('u1')
  await settle()
  expect(attachments.ready).toBe(true)

  const sent = attachments.take()
  expect(toMessageAttachments(sent)).toMatchObject({
    images: [image('a')],
    files: [{ name: 'b' }],
    uploads: ['u1'],
  })
  // Empty lists are left out of the message altogether.
  expect(toMessageAttachments(now())).toEqual({})

  // Attachments that could not be sent come before those added since.
  await attachments.add([picture('d')])
  attachments.restore(sent)
  expect(toMessageAttachments(attachments.take())).toMatchObject({
    images: [image('a'), image('d')],
    uploads: ['u1'],
  })
})

test('batches that are read at the same time add to each other', async () => {
  const { attachments, now } = openAttachments()
  // Each batch fits alone, but 6 + 5 = 11. The limit is applied after reading, to the list as it
  // is then, so the later batch is cut.
  await Promise.all([attachments.add(several(6, file)), attachments.add(several(5, file))])
  expect(now()).toMatchObject({ files: { length: 10 }, error: '파일은 한 번에 10개까지예요', pending: 0 })
})

test('a clip becomes pictures that share the room, and goes whole where it can', async () => {
  const { attachments, ends, now, settle } = openAttachments()
  // Ten free places for two clips give five frames each, below the maximum of six per clip.
  await attachments.add([clip('a'), clip('b')])
  expect(now().images.map(({ data }) => data)).toEqual(
    [0, 1, 2, 3, 4].flatMap((n) => `a@${n}`).concat([0, 1, 2, 3, 4].map((n) => `b@${n}`)),
  )
  expect(now().uploads).toHaveLength(2)

  ends[0]?.end('u1')
  // Only the row of `b` goes; its frames stay. The notes on the two clips therefore differ.
  ends[1]?.fail(new UploadUnsupported())
  await settle()
  const { note } = attachments.take()
  expect(note).toMatch(
    /^\[영상\] a \(0:05\) — 첨부 이미지 1~5번은 .* 원본 영상 파일도 .*\n\[영상\] b .* 6~10번은 .* 소리는/,
  )

  // The host has refused an upload, so clips now give frames only. Each clip gets at least one,
  // which makes 11 pictures for 10 places.
  await attachments.add(several(11, clip))
  expect(now()).toMatchObject({ images: { length: 10 }, uploads: [], error: '이미지는 한 번에 10장까지예요' })

  const { attachments: many, now: carried } = openAttachments()
  // The eleventh clip finds no free slot and is unreadable too. The error about the number of
  // files takes precedence.
  await many.add([...several(10, clip), clip('bad')])
  expect(carried()).toMatchObject({ uploads: { length: 10 }, error: '파일은 한 번에 10개까지예요' })
})

test('a clip that gives no pictures is no failure when it went whole', async () => {
  const { attachments, ends, now } = openAttachments()
  // Not awaited yet: after the failed read, `add` waits for the upload, which ends only in the
  // next line.
  const whole = attachments.add([clip('bad')])
  ends[0]?.end('u1')
  await whole
  expect(now()).toMatchObject({ images: [], uploads: [{ id: 'u1' }], error: null })

  const lost = attachments.add([clip('bad')])
  // A cancelled upload sets no error itself, so the message comes from the failed read.
  ends[1]?.fail(new UploadCancelled())
  await lost
  expect(now().error).toBe('영상을 읽지 못했어요 · 다시 찍거나 사진으로 보내 주세요')
})

test('what cannot go says why, and the rest goes on', async () => {
  const { attachments, ends, now, settle } = openAttachments()
  // One byte more than 500 × 1,048,576.
  await attachments.add([file('huge', '', 524_288_001)])
  expect(now().error).toBe('파일이 너무 커서 뺐어요 · 500MB까지 보낼 수 있어요')
  // A file and a picture fail together, but only one error is shown, and the file's comes first.
  await attachments.add([file('bad'), picture('bad'), picture('good')])
  expect(now()).toMatchObject({ images: { length: 1 }, error: '파일을 읽지 못했어요 · 다시 첨부해 주세요' })

  await attachments.add([file('c', '', 4 * MB)])
  ends[0]?.fail(new Error('자리가 없어요'))
  await settle()
  expect(now()).toMatchObject({ uploads: [], error: '파일을 PC로 올리지 못했어요 · 자리가 없어요' })

  // A PC that takes no uploads is asked only once.
  const tooBig = '파일이 너무 커서 뺐어요 · 한 메시지에 약 3.5MB까지 보낼 수 있어요'
  await attachments.add([file('c', '', 4 * MB)])
  ends[1]?.fail(new UploadUnsupported())
  await settle()
  expect(now().error).toBe(tooBig)
  await attachments.add([file('d', '', 4 * MB)])
  // Still two uploads: `d` was refused without asking the host.
  expect([ends.length, now().error]).toEqual([2, tooBig])
  attachments.subscribe(() => {}) // as the message box does when it opens
  await attachments.add([file('e', '', 4 * MB)])
  expect(ends).toHaveLength(3)
})

test('an upload that was taken out goes away, however far it is', async () => {
  const { attachments, ends, dropped, now, settle } = openAttachments()
  await attachments.add([file('a', '', 4 * MB), file('b', '', 4 * MB)])
  ends[0]?.end('u1')
  await settle()
  // Removing replaces the list instead of changing it, so the loop still reaches both uploads.
  for (const upload of now().uploads) attachments.removeUpload(upload)
  expect([now().uploads, ends[1]?.stopped()]).toEqual([[], true])
  // The host may finish an upload despite the cancellation. Its id is then dropped as well, and no
  // row comes back.
  ends[1]?.end('u2')
  await settle()
  expect(dropped).toEqual(['u1', 'u2'])
  expect(now()).toMatchObject({ uploads: [], error: null })
})
