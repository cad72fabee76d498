import { ROOM_FILE_BYTES } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { ROOM } from '../texts'
import { RoomDraft } from './room-draft'

const doc = (name: string, size = 1) => ({ name, size, type: 'application/pdf' }) as File
const picture = (name = 'a.png') => ({ name, size: 1, type: 'image/png' }) as File

const start = () =>
  new RoomDraft(async ({ name }) => {
    if (name === 'huge.png') throw new Error('image_too_big')
    return { type: 'image/webp', data: name, w: 1, h: 1 }
  })

test('pictures being encoded hold their places and the send; a failed one frees its place', async () => {
  const draft = start()
  const onSend = vi.fn()
  draft.addPictures([picture('huge.png'), picture(), picture(), picture(), picture()])
  draft.addPictures([picture()])
  draft.setText('글')
  void draft.send(onSend)
  expect(draft.state).toMatchObject({ reading: 4, error: ROOM.imageTooMany(4) })
  expect(onSend).not.toHaveBeenCalled()

  await expect.poll(() => draft.state).toMatchObject({ reading: 0, error: ROOM.imageTooBig })
  draft.addPictures([picture()])
  expect(draft.state).toMatchObject({ reading: 1, error: null })
})

test('files are held against the size and the count', () => {
  const draft = start()
  draft.addDocs([doc('a', ROOM_FILE_BYTES), doc('b', ROOM_FILE_BYTES + 1), doc('c')])
  expect(draft.state).toMatchObject({ files: { length: 2 }, error: ROOM.fileTooBig('b') })
  draft.addDocs(Array(9).fill(doc('d')))
  expect(draft.state).toMatchObject({ files: { length: 10 }, error: ROOM.fileTooMany(10) })
})

test.each([
  [[picture()], true, true, true, { reading: 1, error: ROOM.noFolders }],
  [[doc('a')], false, true, false, { files: [], error: ROOM.notAnImage }],
  [[picture()], false, false, true, { reading: 0, files: { length: 1 }, error: null }],
])('drop %#', (files, hadFolders, canAttach, canFiles, state) => {
  const draft = start()
  draft.drop(files, hadFolders, { canAttach, canFiles })
  expect(draft.state).toMatchObject(state)
})

test.each([
  ['succeeds', () => {}, { text: '다음 말', error: null, files: [{ file: { name: 'b' } }] }],
  [
    'fails',
    () => Promise.reject(new Error('안 돼요')),
    { text: '@AI 읽어 줘\n다음 말', error: '안 돼요', files: { length: 2 } },
  ],
])('a send that %s runs alone and keeps what was added meanwhile', async (_, end, state) => {
  const draft = start()
  const onSend = vi.fn(() => Promise.resolve().then(end))
  draft.setText('@AI 읽어 줘')
  draft.addDocs([doc('a')])
  const sending = draft.send(onSend)
  expect(draft.state.text).toBe('')
  draft.setText('다음 말')
  draft.addDocs([doc('b')])
  await Promise.all([draft.send(onSend), sending])
  expect(onSend).toHaveBeenCalledOnce()
  expect(draft.state).toMatchObject(state)
})

test('while files for the AI go up, the next message can be sent', async () => {
  const draft = start()
  const sent: string[] = []
  const send = (text: string) => {
    draft.setText(text)
    return draft.send((said, _images, _files, clearAttachments) => {
      sent.push(said)
      clearAttachments()
      return new Promise(() => {})
    })
  }
  draft.addDocs([doc('a')])
  void send('@AI 읽어 줘')
  void send('다음 말')
  expect([sent, draft.state]).toMatchObject([['@AI 읽어 줘', '다음 말'], { text: '', files: [] }])
})
