/*
 * Runs edits, undo and redo against a real file in a temporary folder. `open` writes that file and
 * returns helpers that share one place and one history. The tests play the agent by writing to the
 * file directly between a read and a save, then compare the reported result with the text on disk.
 * The last test adds a second process that reads while edits are saved.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { EditHistory } from './edit-history'
import { MAX_FRAME_BYTES } from './frame-file'
import { type FramePlace, frameNamed, frameOf } from './frame-place'
import { batchFrame, editFrame, redoFrame, stepFrame, undoFrame } from './frame-writes'
import { EDIT_COPY } from './texts'

const NAME = '01.html'

const open = (content: string | Buffer) => {
  const dir = tempFolder()
  const file = join(dir, NAME)
  writeFileSync(file, content)
  const place: FramePlace = { cwd: dir, dir, frame: (name, read) => frameOf(name, read, null) }
  const history = new EditHistory()
  const base = () => frameNamed(place, NAME)?.updatedAt ?? 0
  // The default `from` is read anew on each call, so an edit is up to date unless a test passes an
  // older time. Offset 0 is the first `<p>`.
  const retype = (text: string, from = base()) => editFrame(place, history, NAME, from, 0, { text })
  return { dir, file, place, history, base, retype, text: () => readFileSync(file, 'utf8') }
}

test('undo and redo walk the steps; a new edit ends the redo, and a change by the agent ends both', () => {
  const { file, place, history, retype, text } = open('<p>0</p>')
  const undo = () => [undoFrame(place, history, NAME).undone, text()]
  const redo = () => [redoFrame(place, history, NAME).redone, text()]
  retype('1')
  // A lone surrogate becomes a replacement character on disk. The history must hold that converted
  // text, or the first undo below would not recognise the file.
  retype('half a pair \ud83d')
  expect([undo(), undo(), undo(), redo()]).toEqual([
    [true, '<p>1</p>'],
    [true, '<p>0</p>'],
    [false, '<p>0</p>'],
    [true, '<p>1</p>'],
  ])
  retype('3')
  expect(redo()).toEqual([false, '<p>3</p>'])

  writeFileSync(file, '<p>agent</p>')
  expect(undo()).toEqual([false, '<p>agent</p>'])
  // Even with the expected text back in place there is nothing to undo: the failed undo has
  // dropped the steps, not just skipped them.
  writeFileSync(file, '<p>3</p>')
  expect(undo()).toEqual([false, '<p>3</p>'])
})

test('a step that the agent overtakes is not written, and is taken back', () => {
  const { file, place, text } = open('<p>0</p>')
  const reverted: string[] = []
  // Runs inside `stepFrame`, after it has read the file and before it writes, so the modification
  // time it holds is already out of date.
  const overtaken = () => {
    writeFileSync(file, '<p>agent</p>')
    return '<p>step</p>'
  }
  const revert = (_: string, unwritten: string) => String(reverted.push(unwritten))
  expect(stepFrame(place, NAME, overtaken, revert).done).toBe(false)
  expect([text(), reverted]).toEqual(['<p>agent</p>', ['<p>step</p>']])
})

test('an edit that changes nothing, or fails, writes nothing and makes no step', () => {
  // The page is one byte below the limit: 15 bytes of markup and text plus the limit minus 16.
  // Typing `abc` for `a` adds 2 bytes and so exceeds it by one.
  const raw = `<p>a</p><!--${'x'.repeat(MAX_FRAME_BYTES - 16)}-->`
  const { place, history, base, retype, text } = open(raw)
  const before = base()
  expect(retype('a').frame?.updatedAt).toBe(before)
  expect(() => retype('abc', before)).toThrow(EDIT_COPY.editTooBig)
  // Offset 0 is an element, but 3 is the letter inside it. The valid first edit must not be
  // written either.
  const edits = [0, 3].map((at) => ({ at, edit: { text: 'b' } }))
  expect(() => batchFrame(place, history, NAME, before, edits)).toThrow(EDIT_COPY.editNoElement)
  expect(() => editFrame(place, history, NAME, before, 0, { src: 'a.png' })).toThrow(EDIT_COPY.editNoAsset)
  expect([text() === raw, history.undo(join(place.dir, NAME), raw)]).toEqual([true, null])
  expect(Math.floor(statSync(join(place.dir, NAME)).mtimeMs)).toBe(before)
})

test('a page that is not UTF-8 is shown, but never written', () => {
  const cp949 = Buffer.from('<p>a</p><p>\xb0\xa1</p>', 'latin1')
  const { file, place, retype } = open(cp949)
  expect(frameNamed(place, NAME)?.html).toContain('>a</p>')
  // The base is current here, so the refusal comes from the encoding and not from a conflict.
  expect(() => retype('b')).toThrow(EDIT_COPY.editNoFile)
  expect(readFileSync(file)).toEqual(cp949)
})

test('an agent that writes between read and save is never overwritten, in 1,000 rounds', () => {
  const { dir, file, base, retype, text } = open('<p>0</p>')
  /** Sets an old modification time. Otherwise each read would wait for the next tick of the file clock. */
  const agentWrites = (round: number) => {
    writeFileSync(file, `<p>0</p><i>${round}</i>`)
    utimesSync(file, round, round)
  }
  for (let round = 1; round <= 1000; round++) {
    const read = base()
    agentWrites(round)
    const { conflict, frame } = retype('person', read)
    expect([conflict, text()]).toEqual([true, `<p>0</p><i>${round}</i>`])
    // Every 50th round saves again with the time from the conflict's frame, which must be a valid
    // base for the next edit.
    if (round % 50 > 0) continue
    retype('person', frame?.updatedAt)
    expect(text()).toBe(`<p>person</p><i>${round}</i>`)
  }
  // No temporary file may remain beside the page.
  expect(readdirSync(dir)).toEqual([NAME])
})

test('a save that comes right after a read still notices a write of the same millisecond', () => {
  const { file, base, retype } = open('<p>0</p>')
  for (let round = 0; round < 20; round++) {
    // Odd rounds take the base from a read, even rounds from the result of a save; both must
    // reveal the write that follows.
    const read = round % 2 ? base() : retype(`person ${round}`).frame?.updatedAt
    writeFileSync(file, `<p>agent ${round}</p>`)
    expect(retype('late', read).conflict).toBe(true)
  }
})

test('another process that reads all the while sees only whole files', async () => {
  const { file, retype } = open(`<p>0</p><!--${'x'.repeat(100_000)}-->`)
  const script = `
    const fs = require('node:fs')
    console.log('reading')
    for (;;) {
      const text = fs.readFileSync(process.argv[1], 'utf8')
      if (!text.endsWith('-->')) process.exit(1)
      if (text.startsWith('<p>last')) process.exit(0)
    }`
  const reader = spawn(process.execPath, ['-e', script, file])
  // The script loops until it sees `last` or a cut-off page, so a failing test would otherwise
  // leave it running.
  onTestFinished(() => void reader.kill())
  // Listen before the first wait, or an early exit would be missed.
  const exited = once(reader, 'exit')
  await once(reader.stdout, 'data')
  for (let round = 1; round <= 30; round++) retype(`${round}`)
  retype('last')
  // Code 0 means that the reader reached `last` without meeting a page that lacks its closing
  // `-->`.
  expect(await exited).toEqual([0, null])
})
