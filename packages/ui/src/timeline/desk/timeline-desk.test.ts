/*
 * Runs a TimelineDesk against a small in-memory engine that holds one film file, and checks what
 * the desk shows, what the file holds and what can still be undone. An edit goes from the desk to
 * the fake `work.save`, which compares versions like a lock, and comes back through a listing that
 * calls `updateFile`. Tests play the other writer by changing the file directly, and swap entries
 * in `answers` to make the engine fail. Since replies arrive after timers, tests wait on
 * `desk.saved()`, `list()` or a poll before they look at results.
 */
import {
  type EngineClient,
  NOT_REACHED,
  serializeTimeline,
  type Timeline,
  type WorkFile,
} from '@pelmoria/contract'
import { afterEach, expect, test, vi } from 'vitest'
import { lastWork, unsavedEdits } from '../../unsaved'
import { clipById } from '../edit/clips'
import { moveClip, removeClip } from '../edit/move-and-cut'
import { TL } from '../texts'
import { TimelineDesk } from './timeline-desk'

// One test below stubs `window` and `navigator`; without this, later tests would run with those
// stubs.
afterEach(() => vi.unstubAllGlobals())

/**
 * The clips c0, c1 and c2 start at 0, 10 and 20 and have a length of 2, so the gaps leave room for
 * the small moves in the tests.
 */
const FILM: Timeline = {
  version: 1,
  fps: 30,
  width: 1920,
  height: 1080,
  media: { a: { file: 'a.mp4' } },
  tracks: [
    {
      id: 'V1',
      kind: 'video',
      clips: [0, 1, 2].map((at) => ({ id: `c${at}`, media: 'a', at: 10 * at, in: 0, out: 2 })),
    },
  ],
}

/** A file that the desk and others write, with an engine that takes a while for everything. */
const openFilm = (text = serializeTimeline(FILM), delay = () => 0) => {
  // Even with a delay of 0 this yields to the timer queue, so other work can run between a request
  // and its answer.
  const wait = () => new Promise((resolve) => setTimeout(resolve, delay()))
  let file: WorkFile = { name: 'film.json', text, updatedAt: 1 }
  // Serves both the fake engine and the tests that act as somebody else. A negative `later` makes
  // the new version look older than the one it replaces.
  const write = (text: string, later = 1): WorkFile => {
    file = { ...file, text, updatedAt: file.updatedAt + later }
    return file
  }
  // Records the base of a save request before the comparison, so refused saves are in here too.
  const bases: (number | undefined)[] = []
  const answers: Record<string, (params: { text: string; base?: number }) => unknown> = {
    'timeline.check': () => ({ errors: [], warnings: [], sources: {} }),
    'work.save': ({ text, base }) => {
      bases.push(base)
      // A save goes through if it names the current version. Otherwise the file stays as it is and
      // the caller gets the newer one back.
      return base === file.updatedAt ? { file: write(text) } : { file, conflict: true }
    },
  }
  // The handler is looked up after the first wait, so a test that swaps it right after an edit
  // still affects that edit. The second wait leaves time for another write between the change to
  // the file and the reply.
  const call = async (method: string, params: never) => {
    await wait()
    const answer = await answers[method]?.(params)
    await wait()
    return answer
  }
  const screen = { isOpen: true }
  let asked = 0
  let shown = 0
  // The file is read between two waits, so a listing can be out of date when it arrives.
  const list = async () => {
    const number = ++asked
    await wait()
    const listed = file
    await wait()
    // Listings may overtake one another. If the second arrives first, `shown` is 2 and the first
    // is dropped, so the desk does not go back to an older file.
    if (number > shown && screen.isOpen) desk.updateFile(listed)
    shown = Math.max(shown, number)
  }
  const host = {
    client: { call } as unknown as EngineClient,
    sessionKey: 's',
    reload: () => void list(),
    onOldPc: () => {},
  }
  const desk = TimelineDesk.forFile(host, file)
  // Works from `desk.base`, which includes edits not yet saved, so two calls in a row build on one
  // another.
  const edit = (clip: string, at: number) => desk.base && desk.apply(moveClip(desk.base, clip, 'V1', at))
  const at = (clip: string) => desk.shown && clipById(desk.shown, clip)?.clip.at
  const open = () => {
    const close = desk.open()
    return () => {
      screen.isOpen = false
      close()
    }
  }
  // `text` and `file` are functions because `file` is reassigned on each write; plain properties
  // would keep the first version.
  return { host, desk, open, bases, answers, write, list, edit, at, text: () => file.text, file: () => file }
}

/** The file's text after somebody else has moved a clip. */
const movedBy = (text: string, clip: string, at: number): string => {
  const result = moveClip(JSON.parse(text), clip, 'V1', at)
  if (!result.ok) throw new Error(result.why)
  return serializeTimeline(result.timeline)
}

test('edits show at once and are saved one upon the other; undo gives back the same text', async () => {
  const { desk, bases, edit, at, text } = openFilm()
  const before = text()
  edit('c0', 4)
  edit('c0', 5)
  expect(at('c0')).toBe(5)
  await desk.saved()
  // The file starts at version 1 and the first save makes it 2, which the second save must name as
  // its base.
  expect(bases).toEqual([1, 2])
  await expect.poll(() => desk.state.local).toBeUndefined()
  expect(at('c0')).toBe(5)
  expect(desk.state.aiChange).toBeUndefined()
  desk.undo()
  desk.undo()
  // One undo more than there are edits: it finds no step and must leave the file alone.
  desk.undo()
  await desk.saved()
  expect(text()).toBe(before)
  desk.redo()
  desk.redo()
  await desk.saved()
  expect(JSON.parse(text()).tracks[0].clips[0].at).toBe(5)
  // c1 already starts at 10 on the same track, so the move is refused.
  expect(edit('c0', 10)).toBe(false)
  expect(desk.state.note).toMatchObject({ tone: 'failed' })
})

test('when someone else was faster, the edit waits on the undo stack', async () => {
  const { desk, write, edit, at, text } = openFilm()
  // The file is now at version 2 while the desk still knows version 1, so the save of the next
  // edit meets a conflict.
  write(movedBy(text(), 'c1', 14))
  edit('c0', 4)
  await expect.poll(() => [at('c0'), at('c1')]).toEqual([0, 14])
  expect(desk.state).toMatchObject({ note: { text: TL.conflict }, aiChange: { clips: 1 } })
  expect([...desk.state.lit]).toEqual(['c1'])

  desk.undo()
  await desk.saved()
  // An undo step is a whole timeline, so bringing the edit back also returns c1 from 14 to 10.
  expect(text()).toBe(movedBy(serializeTimeline(FILM), 'c0', 4))
  desk.undo()
  desk.revert()
  await desk.saved()
  expect(text()).toBe(serializeTimeline(FILM))
  expect(desk.state).toMatchObject({ note: { text: TL.reverted }, aiChange: undefined })
})

test('an edit that is overwritten as soon as it is saved comes back with the version before', async () => {
  const { desk, write, edit, at, text } = openFilm()
  const before = text()
  edit('c0', 4)
  await desk.saved()
  // The reload after the save has not read the file yet, so the desk never gets a listing of its
  // own version. Reverting to c0 at 4 works because the desk recorded that version when its write
  // ended.
  write(movedBy(before, 'c1', 14))
  await expect.poll(() => [at('c0'), at('c1')]).toEqual([0, 14])
  desk.revert()
  expect([at('c0'), at('c1')]).toEqual([4, 10])
})

test('a film that was replaced by an older copy can be edited', async () => {
  const { desk, edit, at, text, write, list } = openFilm()
  const copy = text()
  edit('c0', 4)
  await desk.saved()
  await list()
  // The version falls from 2 to -8. The next save has to name -8, so the desk must not insist on
  // the highest version it has seen.
  write(movedBy(copy, 'c1', 14), -10) // moving a file back keeps its time
  await list()
  edit('c0', 5)
  await desk.saved()
  expect([desk.state.note, at('c0'), JSON.parse(text()).tracks[0].clips[0].at]).toEqual([undefined, 5, 5])
})

test('all that an agent changes in one turn is taken back together', async () => {
  const { desk, write, list, at, text } = openFilm()
  const changeAll = async (...moves: [clip: string, at: number][]) => {
    for (const move of moves) {
      write(movedBy(text(), ...move))
      await list()
    }
  }
  await changeAll(['c1', 14], ['c2', 24], ['c1', 15])
  // c1 moved twice but counts once.
  expect(desk.state.aiChange?.clips).toBe(2)
  desk.beginTurn()
  await changeAll(['c0', 4], ['c0', 5])
  expect(desk.state.aiChange?.clips).toBe(1)
  desk.revert()
  expect(['c0', 'c1', 'c2'].map(at)).toEqual([0, 15, 24])
  await desk.saved()
  await list()
  // The save made by the revert ended the earlier series, so these changes form a new one and the
  // next revert stops at 15 and 24.
  await changeAll(['c1', 16], ['c2', 26])
  desk.revert()
  expect(['c0', 'c1', 'c2'].map(at)).toEqual([0, 15, 24])
})

test('a drag ends with the file that it began upon, and never replaces a faulty one', async () => {
  const { desk, write, list, edit, at, text } = openFilm()
  const drag = () => desk.base && moveClip(desk.base, 'c0', 'V1', 4)
  const dragged = drag()
  desk.preview(dragged?.ok ? dragged.timeline : undefined)
  expect(at('c0')).toBe(4)
  const faulty = JSON.stringify({ ...FILM, colour: 'red' })
  write(faulty)
  await list()
  // The foreign version drops the drag preview, so c0 is back at its place in the file.
  expect(at('c0')).toBe(0)
  expect(edit('c0', 4)).toBe(false)
  desk.undo()
  await desk.saved()
  expect(text()).toBe(faulty)
})

test('an edit whose save fails goes, with the reason, and can be put back', async () => {
  const { desk, answers, edit, at } = openFilm()
  const save = answers['work.save']
  answers['work.save'] = () => Promise.reject(new Error('디스크가 가득 찼어요'))
  edit('c0', 4)
  edit('c0', 5)
  await desk.saved()
  await expect.poll(() => at('c0')).toBe(0)
  // The first failure breaks the series. The second edit is then rolled back without a note of its
  // own, so the real reason stays on the screen.
  expect(desk.state.note?.text).toBe('디스크가 가득 찼어요')
  if (save) answers['work.save'] = save
  desk.undo()
  await desk.saved()
  expect(at('c0')).toBe(5)
})

test('edits made while the line to another PC is lost are saved once it is back', async () => {
  const { desk, answers, edit, at, text } = openFilm()
  const save = answers['work.save']
  // Puts the working handler back before it throws, so just the first attempt fails.
  answers['work.save'] = () => {
    if (save) answers['work.save'] = save
    throw new Error(NOT_REACHED)
  }
  edit('c0', 4)
  edit('c0', 5)
  await desk.saved()
  expect([at('c0'), JSON.parse(text()).tracks[0].clips[0].at, desk.state.note]).toEqual([5, 5, undefined])
})

test('the next screen shows the edits that still wait for the line to another PC, and can undo them', async () => {
  const { host, open, answers, edit, text, file } = openFilm()
  const save = answers['work.save']
  answers['work.save'] = () => Promise.reject(new Error(NOT_REACHED))
  const close = open()
  edit('c0', 4)
  edit('c0', 5)
  close()
  // Closing registers the desk as unsaved before it returns, so this call gets the same desk with
  // its edits and undo steps.
  const next = TimelineDesk.forFile(host, file())
  next.open()
  expect(next.shown && clipById(next.shown, 'c0')?.clip.at).toBe(5)
  if (save) answers['work.save'] = save
  next.undo()
  await next.saved()
  expect(text()).toBe(movedBy(serializeTimeline(FILM), 'c0', 4))
  // Opening the desk took it off the list of unsaved ones, so a new desk is made here.
  expect(TimelineDesk.forFile(host, file())).not.toBe(next)
})

/** The desk of a page that shares only the storage with the others. */
const openInNewWindow = async (host: Parameters<typeof TimelineDesk.forFile>[0], file: WorkFile) => {
  // Modules imported after this are evaluated afresh, so the map of unsaved desks starts empty, as
  // in a new window.
  vi.resetModules()
  const { setPcKeyPrefix } = await import('../../unsaved')
  const { TimelineDesk } = await import('./timeline-desk')
  // Must come before `forFile`, because the constructor derives the storage key from the client.
  // Both windows use the same prefix although their client objects differ.
  setPcKeyPrefix(host.client, 'office')
  const desk = TimelineDesk.forFile(host, file)
  return { desk, close: desk.open() }
}

test.each([false, true])(
  'the next window saves what a closed one could not; changed by others: %s',
  async (changed) => {
    const stored = new Map<string, string>()
    const localStorage = {
      getItem: (name: string) => stored.get(name) ?? null,
      removeItem: (name: string) => stored.delete(name),
      setItem: (name: string, text: string) => stored.set(name, text),
    }
    vi.stubGlobal('window', { localStorage })
    vi.stubGlobal('navigator', undefined) // the locks of a closed window are gone
    const { host, write, text, file } = openFilm()
    const call = () => Promise.reject(new Error(NOT_REACHED))
    const first = await openInNewWindow({ ...host, client: { call } as unknown as EngineClient }, file())
    // `edit` from `openFilm` belongs to another desk, so the moves are applied to this one
    // directly.
    for (const at of [4, 5]) if (first.desk.base) first.desk.apply(moveClip(first.desk.base, 'c0', 'V1', at))
    first.close()
    const others = movedBy(text(), 'c1', 14)
    if (changed) write(others)

    const { desk } = await openInNewWindow(host, file())
    // `open` does not wait for the restoring, which shows first as an undo step.
    await expect.poll(() => desk.state.undo.length).toBeGreaterThan(0)
    await desk.saved()
    const edited = movedBy(serializeTimeline(FILM), 'c0', 5)
    // The stored edit may replace version 1. After the foreign write the file is at 2, so the edit
    // becomes an undo step instead.
    expect([text(), desk.state.note?.text]).toEqual(changed ? [others, TL.conflict] : [edited, undefined])
    desk.undo()
    await desk.saved()
    expect(text()).toBe(changed ? edited : serializeTimeline(FILM))
    expect(stored.size).toBe(0)
  },
)

test('edits whose save fails after the editor has closed can be saved from the window', async () => {
  const { open, answers, edit, text } = openFilm()
  const save = answers['work.save']
  answers['work.save'] = () => Promise.reject(new Error('디스크가 가득 찼어요'))
  const close = open()
  edit('c0', 4)
  edit('c0', 5)
  close()
  await lastWork.whenEnded() // a closing window stays open until then
  // Two edits give one entry, because the series is already broken when the second is rolled back.
  // Saving again writes the newest one, with c0 at 5.
  expect(unsavedEdits.state.edits).toMatchObject([{ why: '디스크가 가득 찼어요' }])
  if (save) answers['work.save'] = save
  for (const unsaved of unsavedEdits.state.edits) await unsavedEdits.saveAgain(unsaved)
  expect(unsavedEdits.state.edits).toEqual([])
  expect(JSON.parse(text()).tracks[0].clips[0].at).toBe(5)
})

test('an edit that met a change by someone else after the editor has closed can still replace it', async () => {
  const { open, edit, write, text } = openFilm()
  const close = open()
  write(movedBy(text(), 'c1', 14))
  edit('c0', 4)
  close()
  await lastWork.whenEnded()
  expect(unsavedEdits.state.edits).toMatchObject([{ why: TL.conflict }])
  expect(text()).toBe(movedBy(serializeTimeline(FILM), 'c1', 14))
  write(movedBy(text(), 'c1', 15))
  const saveAgain = () => Promise.all(unsavedEdits.state.edits.map((edit) => unsavedEdits.saveAgain(edit)))
  // This attempt meets the write that moved c1 to 15 since the last try, and leaves it. The next
  // one knows of that version and replaces it.
  await saveAgain()
  expect(text()).toBe(movedBy(serializeTimeline(FILM), 'c1', 15))
  await saveAgain()
  expect([unsavedEdits.state.edits, text()]).toEqual([[], movedBy(serializeTimeline(FILM), 'c0', 4)])
})

test('a faulty file cannot be edited, and comes back to the letter', async () => {
  const faulty = JSON.stringify({ ...FILM, colour: 'red' })
  const { desk, write, list, edit, text } = openFilm()
  edit('c0', 4)
  await desk.saved()
  write(faulty)
  await list()
  expect(desk.errors).toMatchObject([{ where: '' }])
  desk.undo()
  await desk.saved()
  desk.redo()
  expect(desk.errors).toMatchObject([{ where: '' }])
  await desk.saved()
  // The text came from `JSON.stringify`, not `serializeTimeline`; redo has to write exactly that
  // text.
  expect(text()).toBe(faulty)
  await list()
  expect([desk.state.local, desk.state.read.editable]).toEqual([undefined, false])

  // Text that cannot be parsed gives no timeline, so undo has no base to step from and writes
  // nothing.
  write('{')
  await list()
  expect(desk.shown).toBeNull()
  desk.undo()
  await desk.saved()
  expect(text()).toBe('{')
})

test('whatever meets in time, the screen ends with what the file holds, and no edit is lost', async () => {
  let state = 5
  // Returns a whole number from 0 to `most` - 1. The fixed start value gives the same sequence of
  // numbers in each run.
  const below = (most: number): number => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * most)
  }
  for (let round = 0; round < 40; round += 1) {
    const film = openFilm(undefined, () => below(4))
    const { desk } = film
    /** Where the newest edit has put the clip, unless the person has undone something since. */
    let made: number | undefined
    for (let step = 0; step < 12; step += 1) {
      // 0 to 3 edit, 4 undoes, 5 redoes, 6 writes as somebody else and 7 lists the file.
      const act = below(8)
      if (act < 4) {
        // Places run from 3 to 7.9, so c0 ends at 9.9 at the latest and never meets c1 at 10.
        film.edit('c0', 3 + below(50) / 10)
        made = film.at('c0') ?? undefined
      } else if (act < 6) {
        made = undefined
        if (act === 4) desk.undo()
        else desk.redo()
      } else if (act === 6) film.write(movedBy(film.text(), 'c2', 20 + below(50) / 10))
      else void film.list()
      await new Promise((resolve) => setTimeout(resolve, below(5)))
    }
    await desk.saved()
    await film.list()
    await expect.poll(() => desk.state.local).toBeUndefined()
    // An edit that was made before the newest ones may still be on its way to the file.
    const isInFile = () => desk.shown && serializeTimeline(desk.shown) === film.text()
    await expect.poll(isInFile).toBe(true)
    // The newest edit must be in the file or, if it was rolled back, among the undo steps.
    const places = [JSON.parse(film.text()), ...desk.state.undo].map((one) => clipById(one, 'c0')?.clip.at)
    if (made !== undefined) expect(places).toContain(made)
  }
}, 60_000)

test('the engine looks into the media once at a time, and again when a missing one may be there', async () => {
  const { desk, answers, edit, list } = openFilm()
  let [running, most] = [0, 0]
  let kind: 'video' | null = null
  answers['timeline.check'] = async () => {
    // Counts the checks that overlap; `most` stays 1 if the desk waits for one to end before it
    // starts another.
    most = Math.max(most, ++running)
    await new Promise((resolve) => setTimeout(resolve, 20))
    running -= 1
    return { errors: [], warnings: [], sources: { a: { kind, seconds: null } } }
  }
  for (const at of [3, 4, 5]) {
    edit('c0', at)
    await desk.saved()
    await list()
  }
  await expect.poll(() => desk.state.check?.updatedAt).toBe(desk.state.file.updatedAt)
  expect(most).toBe(1)
  kind = 'video'
  // The same version and text would normally be ignored, but a source whose kind is null makes the
  // desk check again.
  desk.updateFile({ ...desk.state.file })
  await expect.poll(() => desk.sources.a?.kind).toBe('video')
})

test('an edit that changes nothing leaves nothing to undo', () => {
  const { desk, edit } = openFilm()
  // c1 is already at 10: the edit is accepted, yet adds no undo step.
  expect(edit('c1', 10)).toBe(true)
  expect(desk.state.undo).toEqual([])
  if (desk.base) desk.apply(removeClip(desk.base, 'c1'))
  expect(desk.state.undo).toHaveLength(1)
})
