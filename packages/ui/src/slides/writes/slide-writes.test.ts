/*
 * Runs `slideWrites` on a real `RemoteDeck` whose client is a small engine in memory. `opened`
 * builds the files, the store and the host. A test then changes `deck.files` directly, as another
 * writer would, and the store learns of it only when it next reads or gets an answer. The tests
 * pass in a page with the `updatedAt` it had earlier, and compare what the engine logged in
 * `calls` and `written`, what was said and where the selection went.
 */
import type { DesignFrame, EngineClient, SlideAction } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { movedTo, slideOf } from '../../../testing/slide-records'
import { RemoteDeck } from '../store'
import { RenameTrail } from './rename-trail'
import { slideWrites, type WritesHost } from './slide-writes'
import { WRITE_COPY } from './texts'

type Params = { name: string; base: number; names: string[] }

/** A deck of the pages A, B and a copy of A. */
const opened = async (answers: Record<string, unknown> = {}) => {
  // One counter for new files and for edits, so a later version has a higher time. The first three
  // files get 1, 2 and 3, and the first edit gets 4.
  let time = 0
  const numbered = (...pages: string[]) =>
    pages.map((html, index) => slideOf(`0${index + 1}.html`, html, ++time))
  // The third page repeats the text of the first, so a search by text alone could pick the wrong
  // file.
  const deck = { files: numbered('A', 'B', 'A'), calls: [] as string[], written: [] as string[] }
  const edit = ({ name, base }: Params) => {
    const frame = deck.files.find((file) => file.name === name)
    if (!frame) throw new Error('이 화면 파일을 고칠 수 없어요')
    // A stale base writes nothing and returns the file as it is now, which is how the caller
    // learns of the newer version.
    if (frame.updatedAt !== base) return { frame, conflict: true }
    deck.written.push(name)
    const now = { ...frame, updatedAt: ++time }
    // The file is replaced and not mutated, so a page that a test took earlier keeps its old time
    // and can serve as a stale base.
    deck.files = deck.files.map((file) => (file === frame ? now : file))
    return { frame: now }
  }
  const call = async (method: string, params: Params) => {
    // Logged before a prepared error is thrown, so failed calls are in the list too.
    deck.calls.push(method)
    if (answers[method] instanceof Error) throw answers[method]
    if (method === 'slides.outline')
      return { themeKey: '', slides: deck.files.map((file) => ({ ...file, comments: 0 })) }
    // Any other method without a prepared answer counts as an edit, so `slides.edit` and
    // `slides.batch` share one path.
    if (method !== 'slides.frames') return answers[method] ?? edit(params)
    return { frames: deck.files.filter(({ name }) => params.names.includes(name)), pictures: [], rest: [] }
  }
  const store = new RemoteDeck({ call } as unknown as EngineClient, 's1', 'q3')
  onTestFinished(() => store.close())
  await store.loadOutline()
  // Forgets the first read of the outline, so a test sees only the calls it causes.
  deck.calls = []
  const said: string[] = []
  const host: WritesHost = {
    store,
    selected: '02.html',
    mode: 'edit',
    busy: false,
    // Changes the same object that the getter given to `slideWrites` returns, so the next read of
    // the host sees the new value.
    setBusy: (busy) => Object.assign(host, { busy }),
    select: (selected) => Object.assign(host, { selected }),
    say: (text) => said.push(text),
  }
  const first = deck.files[0] as DesignFrame
  return { deck, numbered, first, store, host, said, writes: slideWrites(store, () => host) }
}

test('one edit goes alone, several as a batch, and the answer is taken without reading the deck', async () => {
  const { deck, first, store, writes } = await opened()
  expect(await writes.editMany(first, [movedTo(1, 1, 1)])).toBe(true)
  expect(store.ownSteps.isStep(first, store.frames()[0] as DesignFrame)).toBe(true)
  await writes.editMany(deck.files[1] as DesignFrame, [movedTo(1, 1, 1), movedTo(2, 1, 1)])
  expect(deck.calls).toEqual(['slides.edit', 'slides.batch'])
  // Two edits got times 4 and 5. The third page was not touched and keeps 3.
  expect(store.frames().map(({ updatedAt }) => updatedAt)).toEqual([4, 5, 3])
})

test('words that the press on another mode has ended are written', async () => {
  const { deck, first, host, writes } = await opened()
  host.mode = 'view'
  await writes.onSlideMessage(first, { type: 'edit', at: 1, edit: { text: '새 제목' } })
  expect(deck.calls).toEqual(['slides.edit'])
})

test('changes and the undo of them wait for one another, and for words that are still to come', async () => {
  const { deck, first, store, said, writes } = await opened({ 'slides.undo': { frame: null, undone: true } })
  store.hold(['01.html'])
  await vi.waitFor(() => expect(store.loaded('01.html')).toBe(true))
  deck.calls = []
  const edit = { text: '새 제목' }
  // Announces words that have not arrived yet. The undo below is requested before they do, and
  // must still be the last call.
  writes.onSlideMessage(first, { type: 'typing', words: { at: 1, edit } })
  const undone = writes.undo('01.html')
  const words = writes.onSlideMessage(first, { type: 'edit', at: 1, edit })
  expect(await Promise.all([words, writes.edit(first, 2, edit), writes.edit(first, 3, edit)])).not.toContain(
    false,
  )
  await undone
  expect(deck.calls).toEqual(['slides.edit', 'slides.edit', 'slides.edit', 'slides.undo'])
  expect(said).toEqual([WRITE_COPY.undone])
})

test("an edit over the AI's change is not written, and its version is shown", async () => {
  const { deck, first, store, said, writes } = await opened()
  // Time 9 differs from the base 1 of `first`, so both writes below meet a conflict.
  deck.files[0] = { ...first, html: 'AI', updatedAt: 9 }
  expect(await writes.edit(first, 1, { text: '내 것' })).toBe(false)
  expect(store.ownSteps.isStep(first, store.frames()[0] as DesignFrame)).toBe(false)
  expect(await writes.saveComment(first, 1, { text: '크게' })).toBe(false)
  expect([deck.written, store.frames()[0]?.html]).toEqual([[], 'AI'])
  expect(said).toEqual([WRITE_COPY.editConflict, WRITE_COPY.editConflict])
})

test('typed words are written although the AI has just changed the slide, unless that was their place', async () => {
  const { deck, first, said, writes } = await opened()
  const page = (figure: string) => `<h1 data-pmx-at="0">매출</h1><p data-pmx-at="9">${figure}</p>`
  const seen = { ...first, html: page('48억') }
  deck.files[0] = { ...seen, html: page('49억'), updatedAt: 3.5 }
  expect(await writes.edit(seen, 0, { text: '수입' })).toBe(true)
  expect(await writes.edit(seen, 9, { text: '50억' })).toBe(false)
  expect([deck.written, said]).toEqual([['01.html'], [WRITE_COPY.editConflict]])
})

test('typed words do not go to the same line of the next slide when the AI has removed theirs', async () => {
  const { deck, numbered, store, said, writes } = await opened()
  const page = (title: string) => `<h1 data-pmx-at="0">${title}</h1><p data-pmx-at="9">대외비</p>`
  deck.files = numbered(page('매출'), page('비용'))
  await store.loadOutline()
  store.hold(['01.html', '02.html'])
  await vi.waitFor(() => expect(store.loaded('02.html')).toBe(true))
  const [first, second] = deck.files as [DesignFrame, DesignFrame]
  // The second slide is now the only file and has the first one's name. Its HTML was loaded before
  // as 02.html, which tells the two apart.
  deck.files = [{ ...second, name: first.name }]
  expect(await writes.edit(first, 9, { text: '사내용' })).toBe(false)
  expect([deck.written, said]).toEqual([[], [WRITE_COPY.editConflict]])
})

test('an edit goes along with its slide when the AI has just renumbered the deck', async () => {
  const { deck, numbered, store, said, writes } = await opened()
  // The outline with 02.html at time 2 has to be recorded before the files are replaced, since
  // renamed pages are found by comparing outlines.
  RenameTrail.of(store)
  const second = deck.files[1] as DesignFrame
  // The new times are 4, 5 and 6. The write to 02.html conflicts, 01.html and 03.html count as
  // changed, and 03.html has the text B.
  deck.files = numbered('new', 'A', 'B')
  expect(await writes.edit(second, 1, { text: '내 것' })).toBe(true)
  expect([deck.written, said]).toEqual([['03.html'], []])
})

test('an edit goes along also when all slides were written in one go', async () => {
  const { deck, store, writes } = await opened()
  const written = (n: number, html: string, file: number, updatedAt = 9) => ({
    ...slideOf(`0${n}.html`, html, updatedAt),
    file,
  })
  deck.files = [written(1, 'A', 1), written(2, 'B', 2)]
  await store.loadOutline()
  RenameTrail.of(store)
  const first = deck.files[0] as DesignFrame
  // 02.html has time 9 before and after, so name and time alone would take it for an unchanged
  // file. Its `file` went from 2 to 1, which makes it a candidate for the page that was 01.html.
  deck.files = [written(1, 'new', 3, 10), written(2, 'A', 1), written(3, 'B', 2)]
  expect(await writes.edit(first, 1, { text: '내 것' })).toBe(true)
  expect(deck.written).toEqual(['02.html'])
})

test('a failure is told, and the deck is read again', async () => {
  const full = new Error('디스크가 가득 찼어요')
  const { deck, first, host, said, writes } = await opened({ 'slides.edit': full, 'slides.slide': full })
  expect(await writes.edit(first, 1, { text: '내 것' })).toBe(false)
  expect(await writes.changeSlides({ kind: 'duplicate', name: '01.html' })).toBeNull()
  // The outline read after the failed edit still lists 01.html, so the edit is not tried again
  // under another name.
  expect(deck.calls).toEqual(['slides.edit', 'slides.outline', 'slides.slide', 'slides.outline'])
  expect([said, host.busy]).toEqual([[full.message, full.message], false])
})

test('notes go to their slide when someone else has renumbered the deck', async () => {
  const { deck, numbered, first, writes } = await opened()
  // 01.html now holds B at time 4, so the base 1 conflicts, and the text A is found in 02.html.
  deck.files = numbered('B', 'A', 'C')
  expect(await writes.saveNotes(first, '메모')).toMatchObject({ frame: { name: '02.html' } })
  expect(deck.written).toEqual(['02.html'])
})

test('notes go to their slide also when no file has its old name', async () => {
  const { deck, first, said, writes } = await opened()
  // The call for 01.html fails here instead of reporting a conflict. The outline then lacks that
  // name, which starts the search. 03.html also has the text A but is unchanged, so it is not
  // considered.
  deck.files[0] = { ...first, name: '01-intro.html' }
  expect(await writes.saveNotes(first, '메모')).toMatchObject({ frame: { name: '01-intro.html' } })
  expect([deck.written, said]).toEqual([['01-intro.html'], []])
})

test('notes do not go to another slide that has taken the name of theirs', async () => {
  const { deck, numbered, first, store, writes } = await opened()
  RenameTrail.of(store)
  store.hold(['01.html', '02.html'])
  await vi.waitFor(() => expect(store.loaded('02.html')).toBe(true))
  // B comes back as 01.html. No other file is left to search, and the conflict carries no frame,
  // so the notes editor is not handed the wrong slide.
  deck.files = numbered('B')
  expect(await writes.saveNotes(first, '메모')).toEqual({ frame: null, conflict: true })
  expect(deck.written).toEqual([])
})

test('notes do not go to an older copy of their slide', async () => {
  const { deck, first, said, writes } = await opened()
  // 03.html still has the text A, but at its old time 3, so it is a copy and not the renamed
  // slide. Nothing is said, because this conflict is returned to the caller.
  deck.files[0] = { ...first, html: 'AI', updatedAt: 9 }
  expect(await writes.saveNotes(first, '메모')).toMatchObject({ conflict: true, frame: { html: 'AI' } })
  expect([deck.written, said]).toEqual([[], []])
})

// Deleting the selected slide selects the one after it, or the one before it at the end of the
// deck. Deleting or hiding another slide leaves the selection alone, and an added slide is
// selected.
test.each<[SlideAction, string, string]>([
  [{ kind: 'delete', name: '02.html' }, '02.html', '03.html'],
  [{ kind: 'delete', name: '03.html' }, '03.html', '02.html'],
  [{ kind: 'delete', name: '01.html' }, '03.html', '03.html'],
  [{ kind: 'hide', name: '01.html', hidden: true }, '02.html', '02.html'],
  [{ kind: 'add', after: null }, '02.html', 'new.html'],
])('after %j the selection goes from %s to %s', async (action, selected, next) => {
  const { host, writes } = await opened({ 'slides.slide': { name: 'new.html', moved: [] } })
  host.selected = selected
  await writes.changeSlides(action)
  expect(host.selected).toBe(next)
})

test('the selection follows a reorder, during which nothing else changes the deck', async () => {
  const moved = [{ from: '02.html', to: '01.html' }]
  const { deck, host, said, writes } = await opened({ 'slides.reorder': { moved } })
  const order = ['02.html', '01.html', '03.html']
  // All three start together, but the log has one reorder and no undo: what comes during a reorder
  // is dropped, not queued.
  await Promise.all([writes.saveOrder(order), writes.saveOrder(order), writes.undo()])
  expect(deck.calls).toEqual(['slides.reorder', 'slides.outline'])
  expect([host.selected, said]).toEqual(['01.html', [WRITE_COPY.sorted]])
})

test('each refusal and each step of the history has its own words', async () => {
  const { first, host, said, writes } = await opened({
    'slides.slide': { name: null, moved: [], conflict: true },
    'slides.reorder': { moved: [], conflict: true },
    'slides.undo': { frame: null, undone: true },
    'slides.redo': { frame: null, redone: false },
  })
  await writes.changeSlides({ kind: 'restore', trashed: 'x' })
  await writes.changeSlides({ kind: 'duplicate', name: '01.html' })
  await writes.saveOrder([])
  await writes.undo()
  await writes.redo('01.html')
  // The same miss is sent in both modes, yet its words are expected only once.
  for (const mode of ['edit', 'view'] as const) {
    host.mode = mode
    writes.onSlideMessage(first, { type: 'edit-miss', text: true })
  }
  const { slideRestoreTaken, slideConflict, sortConflict, undone, redoNone, editMissText } = WRITE_COPY
  expect(said).toEqual([slideRestoreTaken, slideConflict, sortConflict, undone, redoNone, editMissText])
})
