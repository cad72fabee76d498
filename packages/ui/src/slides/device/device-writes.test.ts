/*
 * Checks slide writes from a device against a fake engine: which calls go out, which slide is
 * selected afterwards and what the person is told. `deckWith` replays fixed answers and records
 * the calls, while `pcWith` keeps pages in memory with versions and element positions, for tests
 * where a write meets a change made meanwhile. Both load the outline before a test starts and hand
 * out the writes together with one host object, whose messages collect in `said`.
 */
import { type DesignFrame, type EngineClient, RemoteCallError } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { slideOf } from '../../../testing/slide-records'
import { unsavedEdits } from '../../unsaved'
import { RemoteDeck } from '../store'
import { slideWrites, type WritesHost } from '../writes/slide-writes'
import { WRITE_COPY } from '../writes/texts'
import { devicePanel } from './device-panel'
import { MOUSE_COPY } from './texts'

type TextEdit = { text: string }

const writesOf = (store: RemoteDeck, selected?: string) => {
  const said: string[] = []
  const host: WritesHost = {
    ...{ store, selected, mode: 'view', busy: false, isDevice: true },
    // The setters change the host in place, because the writes read it through `() => host` and
    // the tests look at `host.selected` afterwards.
    setBusy: (busy) => Object.assign(host, { busy }),
    select: (selected) => Object.assign(host, { selected }),
    say: (text) => said.push(text),
  }
  return { writes: slideWrites(store, () => host), host, said }
}

/** A deck of the slides a, b and c on a PC that gives these answers. */
const deckWith = async (answers: Record<string, object>, selected?: string) => {
  const slides = [...'abc'].map((name) => ({ name, updatedAt: 1 }))
  const call = vi.fn(async (method: string, _params: object) => {
    // Answers are looked up at each call, so a test can replace one midway, as the lost-line test
    // does.
    const answer = method === 'slides.outline' ? { slides } : answers[method]
    if (answer instanceof Error) throw answer
    return { moved: [], pictures: [], ...answer }
  })
  const store = new RemoteDeck({ call } as unknown as EngineClient, 'k', 'deck')
  await store.loadOutline()
  // Forgets the outline call of the setup, so that `methods` and `sent` hold what the test itself
  // caused.
  call.mockClear()
  const opened = writesOf(store, selected)
  return {
    ...opened,
    panel: devicePanel(store, opened.host.say),
    methods: () => call.mock.calls.map(([method]) => method),
    sent: (name: string) => call.mock.calls.filter(([method]) => method === name).map(([, params]) => params),
  }
}

test('a second undo during the first is dropped, and a failed write is followed by a new outline too', async () => {
  const { writes, said, methods } = await deckWith({ 'slides.undo': new Error('끊겼어요') })
  // Both calls start before either is awaited, so the second meets a running undo.
  await Promise.all([writes.undo('a'), writes.undo('a')])
  expect([methods(), said]).toEqual([['slides.undo', 'slides.outline'], ['끊겼어요']])
})

// Of a, b and c, deleting b shows its successor c. The last slide has no successor, so deleting c
// shows b.
test.each([
  ['b', 'c'],
  ['c', 'b'],
])('after deleting %s the slide to show is %s', async (name, show) => {
  const { writes, host } = await deckWith({ 'slides.slide': { name, trashed: 't' } }, name)
  expect(await writes.changeSlides({ kind: 'delete', name })).toEqual({ name, trashed: 't' })
  expect(host.selected).toBe(show)
})

test('a restore whose name was taken says so', async () => {
  const { writes, said } = await deckWith({ 'slides.slide': { name: null, conflict: true } })
  expect(await writes.changeSlides({ kind: 'restore', trashed: 't' })).toBeNull()
  expect(said).toEqual([WRITE_COPY.slideRestoreTaken])
})

test('a moved slide stays selected under its new name', async () => {
  const { writes, host, said, sent } = await deckWith(
    { 'slides.reorder': { moved: [{ from: 'a', to: 'b' }] } },
    'a',
  )
  // The answer says that the slide once named a is now b, so the selection has to follow the
  // rename to stay on the same slide.
  await writes.saveOrder(['b', 'a', 'c'])
  expect([host.selected, said]).toEqual(['b', [WRITE_COPY.sortedOnDevice]])
  expect(sent('slides.reorder')).toMatchObject([{ order: [{ name: 'b' }, { name: 'a' }, { name: 'c' }] }])
})

/** A PC whose slides are lists of paragraphs. It writes only to the version that a call names, and sends no pages along. */
const pcWith = async (slides: Record<string, string[]>) => {
  // One counter serves all slides, so every write gives a page a version that no earlier page had.
  let time = 0
  const files = new Map<string, DesignFrame>()
  const write = (name: string, words: string[]) => {
    // A mark is the paragraph's offset in the markup without the attributes: the words before it
    // plus 7 characters for each earlier `<p></p>`. For '제목' and '글' the marks are 0 and 2 + 7 =
    // 9, which is the 9 that the tests below pass as a position.
    const starts = words.map((_, n) => words.slice(0, n).join('').length + 7 * n)
    const html = words.map((text, n) => `<p data-pmx-at="${starts[n]}">${text}</p>`).join('')
    files.set(name, slideOf(name, html, ++time))
  }
  for (const [name, words] of Object.entries(slides)) write(name, words)
  const wordsOf = (name: string) => (files.get(name)?.html ?? '').split(/<[^>]+>/).filter(Boolean)

  const answers: Record<string, (params: never) => object> = {
    'slides.outline': () => ({ slides: [...files.values()] }),
    'slides.frames': ({ names }: { names: string[] }) => ({
      frames: names.flatMap((name) => files.get(name) ?? []),
      pictures: [],
    }),
    'slides.reorder': ({ order }: { order: { name: string }[] }) => {
      const names = [...files.keys()]
      // Reads all the words before the first write, since writing a page destroys what a later
      // read would need.
      const words = order.map(({ name }) => wordsOf(name))
      // Names stay at their places and the words move between them. With the order b, a the page a
      // gets the words of b, and the answer lists b to a and a to b.
      for (const [n, name] of names.entries()) write(name, words[n] ?? [])
      return { moved: order.map(({ name }, n) => ({ from: name, to: names[n] })) }
    },
    'slides.edit': ({ name, base, at, edit }: { name: string; base: number; at: number; edit: TextEdit }) => {
      const page = files.get(name)
      // A stale base writes nothing and returns the current version with `conflict`, so the caller
      // has to look at the newer page before it tries again.
      const conflict = page?.updatedAt !== base
      const marks = [...(page?.html ?? '').matchAll(/at="(\d+)"/g)].map(([, mark]) => Number(mark))
      // The position of a mark among the marks is also the index of its paragraph: with marks 0
      // and 9, at 9 replaces the second one.
      if (!conflict) write(name, wordsOf(name).with(marks.indexOf(at), edit.text))
      return { frame: { ...files.get(name), html: '' }, ...(conflict && { conflict }) }
    },
  }
  const call = async (method: string, params: never) => answers[method]?.(params)
  const store = new RemoteDeck({ call } as unknown as EngineClient, 'k', 'deck')
  onTestFinished(() => store.close())
  await store.loadOutline()
  return { ...writesOf(store), write, wordsOf, page: (name: string) => files.get(name) as DesignFrame }
}

test('words that end during a reorder follow their slide and their elements', async () => {
  const { writes, page, wordsOf } = await pcWith({ a: ['제목', '글'], b: ['둘째'] })
  const shown = page('a')
  // Not awaited, so that the edits below arrive while the reorder is still running.
  writes.saveOrder(['b', 'a'])
  // All three edits name the page as shown before the reorder, yet must land in b. The first makes
  // the title 6 characters long, which moves the second paragraph from 9 to 13, so the later edits
  // at 9 need their position mapped. The last text for that paragraph wins.
  const written = [
    [0, '더 긴 제목'],
    [9, '새 글'],
    [9, '그다음 글'],
  ].map(([at, text]) => writes.edit(shown, Number(at), { text: String(text) }))
  expect(await Promise.all(written)).toEqual([true, true, true])
  expect([wordsOf('a'), wordsOf('b')]).toEqual([['둘째'], ['더 긴 제목', '그다음 글']])
})

test.each([
  ['changed', ['제목', 'AI의 글']],
  ['removed', ['제목']],
])('words whose element the agent has just %s are not written, and the person is told', async (_, words) => {
  const { writes, said, write, page, wordsOf } = await pcWith({ a: ['제목', '글'] })
  const shown = page('a')
  // Writes past the deck store, so the shown page keeps version 1 while the PC already holds
  // version 2.
  write('a', words)
  expect(await writes.edit(shown, 9, { text: '새 글' })).toBe(false)
  expect([wordsOf('a'), said]).toEqual([words, [WRITE_COPY.editConflict]])
})

test('words are written although the agent has just changed another place of the slide', async () => {
  const { writes, write, page, wordsOf } = await pcWith({ a: ['제목', '글'] })
  const shown = page('a')
  // The longer title moves the untouched second paragraph from 9 to 13. The edit at 9 must find it
  // there instead of giving up on the version conflict.
  write('a', ['AI의 제목', '글'])
  expect(await writes.edit(shown, 9, { text: '새 글' })).toBe(true)
  expect(wordsOf('a')).toEqual(['AI의 제목', '새 글'])
})

test('words that a lost line kept from their slide can be saved when it is back', async () => {
  const answers: Record<string, object> = { 'slides.edit': new RemoteCallError('끊겼어요', 'disconnected') }
  const { writes, sent } = await deckWith(answers)
  expect(await writes.edit(slideOf('a', '', 1), 20, { text: '새 글' })).toBe(false)
  const [unsaved] = unsavedEdits.state.edits
  // From here on the same call succeeds, as if the line were back.
  answers['slides.edit'] = {}
  if (unsaved) await unsavedEdits.saveAgain(unsaved)
  // Two sends are the failed one and its repeat. Had nothing been kept, the count would stay at
  // one and the test would fail. The empty list also shows that a saved edit is no longer kept.
  expect([sent('slides.edit').length, unsavedEdits.state.edits]).toEqual([2, []])
})

// The first file is one byte over 8 MiB, and the second is small enough but has a type that is no
// picture.
test.each([
  [new File([new Uint8Array(8 * 1024 * 1024 + 1)], 'a.png', { type: 'image/png' }), MOUSE_COPY.tooBig],
  [new File(['%PDF'], 'a.pdf', { type: 'application/pdf' }), MOUSE_COPY.notPicture],
])('a file that is no fit picture is refused before any of it is sent', async (file, text) => {
  const { panel, said, methods } = await deckWith({})
  expect([await panel.upload(file), said, methods()]).toEqual([null, [text], []])
})
