import { type DesignFrame, type EngineClient, RemoteCallError } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { unsavedEdits } from '../../unsaved'
import { RemoteDeck } from '../store'
import { WRITE_COPY } from '../writes'
import { devicePanel } from './device-panel'
import { DeviceWrites } from './device-writes'
import { MOUSE_COPY } from './texts'

const page = (name: string, updatedAt: number, ...marks: number[]) =>
  ({ name, updatedAt, html: marks.map((at) => `<p data-pmx-at="${at}">`).join('') }) as DesignFrame

/** A deck of the slides a, b and c on a PC that gives these answers. */
const deckWith = async (answers: Record<string, object>) => {
  const slides = [...'abc'].map((name) => ({ name, updatedAt: 1 }))
  const call = vi.fn(async (method: string, _params: object) => {
    const answer = method === 'slides.outline' ? { slides } : answers[method]
    if (answer instanceof Error) throw answer
    return { moved: [], pictures: [], ...answer }
  })
  const store = new RemoteDeck({ call } as unknown as EngineClient, 'k', 'deck')
  await store.loadOutline()
  call.mockClear()
  const said: string[] = []
  const say = (text: string) => void said.push(text)
  return {
    writes: new DeviceWrites(store, say, () => {}),
    panel: devicePanel(store, say),
    said,
    methods: () => call.mock.calls.map(([method]) => method),
    sent: (name: string) => call.mock.calls.filter(([method]) => method === name).map(([, params]) => params),
  }
}

test('a second undo during the first is dropped, and a failed write is followed by a new outline too', async () => {
  const { writes, said, methods } = await deckWith({ 'slides.undo': new Error('끊겼어요') })
  await Promise.all([writes.undo('a'), writes.undo('a')])
  expect([methods(), said]).toEqual([['slides.undo', 'slides.outline'], ['끊겼어요']])
})

test.each([
  ['b', 'c'],
  ['c', 'b'],
])('after deleting %s the slide to show is %s', async (name, show) => {
  const { writes } = await deckWith({ 'slides.slide': { name, trashed: 't' } })
  expect(await writes.slide({ kind: 'delete', name })).toEqual({ show, trashed: 't' })
})

test('a restore whose name was taken says so', async () => {
  const { writes, said } = await deckWith({ 'slides.slide': { name: null, conflict: true } })
  expect(await writes.slide({ kind: 'restore', trashed: 't' })).toBeNull()
  expect(said).toEqual([WRITE_COPY.slideRestoreTaken])
})

test('a move gives the new name, and stops at both ends', async () => {
  const { writes, sent } = await deckWith({ 'slides.reorder': { moved: [{ from: 'a', to: 'b' }] } })
  expect([await writes.move('a', -1), await writes.move('c', 1), await writes.move('a', 1)]).toEqual([
    null,
    null,
    'b',
  ])
  expect(sent('slides.reorder')).toMatchObject([{ order: [{ name: 'b' }, { name: 'a' }, { name: 'c' }] }])
})

test('words that end during another write wait, and follow their slide and their element', async () => {
  const { writes, sent } = await deckWith({
    'slides.reorder': { moved: [{ from: 'a', to: 'b' }] },
    'slides.frames': { frames: [page('b', 2, 0, 35)] },
  })
  writes.move('a', 1)
  const texts = ['새 글', '그다음 글']
  const written = texts.map((text) => writes.edit(page('a', 1, 0, 20), 20, { text }))
  expect(await Promise.all(written)).toEqual([true, true])
  expect(sent('slides.frames')).toMatchObject([{ names: ['b'] }, { names: ['b'] }])
  expect(sent('slides.edit')).toMatchObject(
    texts.map((text) => ({ name: 'b', base: 2, at: 35, edit: { text } })),
  )
})

test('waiting words whose element cannot be found again are not written, and the person is told', async () => {
  const { writes, sent, said } = await deckWith({ 'slides.frames': { frames: [page('a', 2, 0)] } })
  writes.batch(page('a', 1), [])
  expect(await writes.edit(page('a', 1, 0, 20), 20, { text: '새 글' })).toBe(false)
  expect([sent('slides.edit'), said]).toEqual([[], [WRITE_COPY.editConflict]])
})

test('words that a lost line kept from their slide can be saved when it is back', async () => {
  const answers: Record<string, object> = { 'slides.edit': new RemoteCallError('끊겼어요', 'disconnected') }
  const { writes, sent } = await deckWith(answers)
  expect(await writes.edit(page('a', 1), 20, { text: '새 글' })).toBe(false)
  const [unsaved] = unsavedEdits.state.edits
  answers['slides.edit'] = {}
  if (unsaved) await unsavedEdits.saveAgain(unsaved)
  expect([sent('slides.edit').length, unsavedEdits.state.edits]).toEqual([2, []])
})

test.each([
  [new File([new Uint8Array(8 * 1024 * 1024 + 1)], 'a.png', { type: 'image/png' }), MOUSE_COPY.tooBig],
  [new File(['%PDF'], 'a.pdf', { type: 'application/pdf' }), MOUSE_COPY.notPicture],
])('a file that is no fit picture is refused before any of it is sent', async (file, text) => {
  const { panel, said, methods } = await deckWith({})
  expect([await panel.upload(file), said, methods()]).toEqual([null, [text], []])
})
