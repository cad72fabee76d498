/*
 * Tests the `useBoards` hook against an in-memory folder that can also be changed behind the
 * hook's back. `setUp` renders the hook once and returns its functions with that folder; the tests
 * then compare what is on disk after edits, conflicts and exports. The hook keeps seeing the list
 * from that one render, which is how the tests get a stale list.
 */
import type { EngineClient, WorkFile } from '@pelmoria/contract'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FreshMarks } from './fresh-marks'
import { type Boards, useBoards } from './use-boards'

/**
 * `text` comes with a whiteboard save and `markdown` with a document save.
 */
type Save = { name: string; text?: string; markdown?: string; base?: number }

const boardText = (...notes: string[]) => JSON.stringify({ notes })

/**
 * Hands the hook's result out through `results`. Static rendering runs no effects, so the hook's
 * own effect does not record the listed files here.
 */
const Screen = ({ args, results }: { args: Parameters<typeof useBoards>; results: Boards[] }) => {
  results.push(useBoards(...args))
  return null
}

/** A screen that has listed these whiteboards, and a folder that others write to as well. */
const setUp = (...names: string[]) => {
  const files: WorkFile[] = names.map((name) => ({ name, text: boardText('a', 'b'), updatedAt: 1 }))
  const disk = new Map(files.map((file) => [file.name, file]))
  // Puts a new object in the map, so the objects in `files` keep version 1 and their old text.
  const write = (name: string, text: string) =>
    disk.set(name, { name, text, updatedAt: (disk.get(name)?.updatedAt ?? 0) + 1 })
  const call = async (_: string, { name, text, markdown, base }: Save) => {
    // A new file has no version, so a save without `base` passes. For an existing file, a missing
    // or outdated `base` is a conflict, and nothing is written.
    const conflict = base !== disk.get(name)?.updatedAt
    if (!conflict) write(name, text ?? markdown ?? '')
    const file = disk.get(name)
    return { file, doc: file && { ...file, markdown: file.text }, conflict }
  }
  const client = { call, peek: () => ({ files }) } as unknown as EngineClient
  const openDoc = vi.fn()
  const isShown = vi.fn((_note: string) => false)
  const results: Boards[] = []
  renderToStaticMarkup(<Screen args={[client, 's1', openDoc, isShown]} results={results} />)
  return { files, disk, write, openDoc, isShown, boards: results[0] as Boards }
}

test("an edit is applied again on the AI's version, and only the AI's share is marked", async () => {
  // The hook does not expose its mark store, so the spy, which still runs the real method,
  // captures the instance it is called on.
  const see = vi.spyOn(FreshMarks.prototype, 'record')
  onTestFinished(() => see.mockRestore())
  const { files, disk, write, boards } = setUp('a.json')
  await boards.edit('a.json', { op: 'edit', id: 'n1', patch: { done: true } })
  const marks = see.mock.contexts[0] as FreshMarks

  // Moves the file from version 2 to 3, so the next save conflicts and its edit runs again on this
  // text.
  write('a.json', String(disk.get('a.json')?.text).replace('"b"', '"AI"'))
  await boards.moved('a.json', [{ id: 'n1', type: 'note', x: 5, y: 6 }])
  expect(JSON.parse(String(disk.get('a.json')?.text)).notes).toMatchObject([
    { done: true, x: 5 },
    { text: 'AI' },
  ])
  // These are still version 1, older than what was recorded, so they must add no marks.
  for (const late of files) marks.record(late)
  expect(marks.state.marks).toEqual(new Set(['a.json\nn2']))
  boards.touch('a.json', 'n2')
  expect(marks.state.marks.size).toBe(0)
})

test('removed notes come back as they were, with what the screen leaves out', async () => {
  const { disk, write, boards } = setUp('a.json')
  const notes = [{ id: 'n1', text: '가'.repeat(3000), color: 'red', due: '3월 말' }]
  write('a.json', JSON.stringify({ notes }))
  const removed = await boards.remove('a.json', ['n1'])
  expect(JSON.parse(String(disk.get('a.json')?.text)).notes).toEqual([])
  // `removed` holds pairs of index and note, which is what the restore operation takes.
  await boards.edit('a.json', { op: 'restore', notes: removed ?? [] })
  expect(JSON.parse(String(disk.get('a.json')?.text)).notes).toEqual(notes)
})

test('a file that has become unreadable is left alone', async () => {
  const { disk, write, boards } = setUp('a.json')
  // The listed copy is still readable, so `addNote` goes ahead and meets the broken text only
  // after a conflict.
  write('a.json', '{')
  await boards.addNote('a.json')
  expect(disk.get('a.json')?.text).toBe('{')
})

test('a new whiteboard takes the first free name, and replaces no file that the list lacks', async () => {
  const { disk, write, boards } = setUp('board-1.json', 'board-4.json')
  write('board-2.json', 'unlisted')
  // Both calls find 2 taken on disk. One then gets 3; the other conflicts there, skips the listed
  // 4 and gets 5. Sorting makes it irrelevant which call got which.
  expect(await Promise.all([boards.create(), boards.create()]).then((names) => names.sort())).toEqual([
    'board-3.json',
    'board-5.json',
  ])
  expect(disk.get('board-2.json')?.text).toBe('unlisted')
})

test('the document of a whiteboard replaces what was written there only while the warning is shown', async () => {
  const { disk, write, openDoc, isShown, boards } = setUp('plan.JSON')
  // The heading is the fallback title, since `boardText` sets none.
  const made = '# 화이트보드\n\n## 메모\n\n- [ ] a\n- [ ] b\n'
  // Each row gives the document's text before the press, whether the warning is shown, and the
  // text afterwards. Row 3 replaces the text that was warned about; row 4 needs no warning because
  // the export itself wrote that text. Row 6 keeps the text because it changed after the warning
  // in row 5.
  for (const [before, warningShown, after] of [
    ['고친 글', false, '고친 글'],
    ['고친 글', false, '고친 글'],
    ['고친 글', true, made],
    [made, false, made],
    ['또 고친 글', false, '또 고친 글'],
    ['그사이 더 고친 글', true, '그사이 더 고친 글'],
  ] as const) {
    if (disk.get('plan.md')?.text !== before) write('plan.md', before)
    isShown.mockReturnValue(warningShown)
    const ended = boards.toDoc('plan.JSON')
    isShown.mockReturnValue(true) // A warning that appears after the press allows nothing.
    await ended
    expect(disk.get('plan.md')?.text).toBe(after)
  }
  // Only rows 3 and 4 write the document, so only they open it.
  expect(openDoc.mock.calls).toEqual([['plan.md'], ['plan.md']])
})

test('the document of a whiteboard has the words that are just being saved', async () => {
  const { disk, boards } = setUp('plan.json')
  // Deliberately not awaited: the export has to wait for this save by itself.
  boards.edit('plan.json', { op: 'edit', id: 'n1', patch: { text: '전단지 인쇄' } })
  await boards.toDoc('plan.json')
  expect(disk.get('plan.md')?.text).toContain('전단지 인쇄')
})
