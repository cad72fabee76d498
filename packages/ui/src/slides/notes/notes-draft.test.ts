import type { DesignFrame } from '@pelmoria/contract'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { slideOf } from '../../../testing/slide-records'
import { unsavedEdits } from '../../unsaved'
import { NOTES_DEBOUNCE_MS, NotesDraft } from './notes-draft'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const WRITE_MS = 50
const pause = () => vi.advanceTimersByTimeAsync(NOTES_DEBOUNCE_MS + 3 * WRITE_MS)

const opened = () => {
  let time = 0
  const version = (notes: string) => slideOf('01.html', `<aside data-notes>${notes}</aside>`, ++time)
  const file = { frame: version('처음'), written: [] as string[], failing: false }
  const host = {
    label: '발표자 메모 · 1',
    onLost: vi.fn(),
    track: () => {},
    async onSave({ updatedAt }: DesignFrame, text: string) {
      await new Promise((resolve) => setTimeout(resolve, WRITE_MS))
      if (file.failing) return null
      if (updatedAt !== file.frame.updatedAt) return { frame: file.frame, conflict: true as const }
      file.written.push(text)
      file.frame = version(text)
      return { frame: file.frame }
    },
  }
  const draft = new NotesDraft(file.frame, () => host)
  const aiWrites = (notes: string) => {
    file.frame = version(notes)
    return file.frame
  }
  const unsubscribe = draft.subscribe(() => {})
  const close = () => {
    unsubscribe()
    draft.save()
  }
  return { draft, file, host, aiWrites, close }
}

test('notes are written once per pause, and text typed during a write follows it', async () => {
  const { draft, file } = opened()
  for (const text of ['처음 ', '처음 ㅎ', '처음 한']) {
    draft.type(text)
    await vi.advanceTimersByTimeAsync(NOTES_DEBOUNCE_MS - 1)
  }
  await vi.advanceTimersByTimeAsync(2)
  draft.type('처음 한글')
  draft.save()
  await pause()
  expect(draft.state.status).toBe('saved')
  draft.type('처음 한글  ')
  await pause()
  expect(file.written).toEqual(['처음 한', '처음 한글'])
})

test('a long text is cut, but not through an emoji', () => {
  const { draft } = opened()
  draft.type(`${'가'.repeat(3999)}😀😀`)
  expect(draft.state.text).toBe('가'.repeat(3999))
})

test("the AI's notes show while nothing is unsaved, and its other changes do not stop a save", async () => {
  const { draft, file, aiWrites } = opened()
  const first = file.frame
  draft.receive(aiWrites('AI'))
  draft.receive(first)
  expect(draft.state.text).toBe('AI')
  draft.type('내 것')
  aiWrites('AI')
  await pause()
  expect([draft.state.status, file.written]).toEqual(['saved', ['내 것']])
})

test.each([
  ['keepMine', true, '내 것', ['내 것']],
  ['takeTheirs', false, 'AI', []],
] as const)('when both changed the notes, the person decides: %s', async (choice, told, text, written) => {
  const { draft, file, aiWrites } = opened()
  draft.type('내 것')
  const theirs = aiWrites('AI')
  if (told) draft.receive(theirs)
  await pause()
  expect([draft.state, file.written]).toEqual([{ text: '내 것', status: 'conflict' }, []])
  draft[choice]()
  await pause()
  expect([draft.state.text, file.written]).toEqual([text, written])
})

test('a failed save keeps the text, which is written when the editor goes away', async () => {
  const { draft, file, close } = opened()
  file.failing = true
  draft.type('내 것')
  await pause()
  expect(draft.state).toEqual({ text: '내 것', status: 'failed' })
  file.failing = false
  close()
  await pause()
  expect(file.written).toEqual(['내 것'])
})

test('a conflict after the editor has gone is told to the host', async () => {
  const { draft, file, host, aiWrites, close } = opened()
  draft.type('내 것')
  aiWrites('AI')
  close()
  await pause()
  expect([host.onLost.mock.calls, file.written]).toEqual([[['내 것']], []])
})

test('notes that cannot be saved after the editor has gone wait in the window', async () => {
  const { draft, file, close } = opened()
  file.failing = true
  draft.type('내 것')
  close()
  await pause()
  const [unsaved] = unsavedEdits.state.edits
  file.failing = false
  if (unsaved) unsavedEdits.saveAgain(unsaved)
  await pause()
  expect([file.written, unsavedEdits.state.edits]).toEqual([['내 것'], []])
})
