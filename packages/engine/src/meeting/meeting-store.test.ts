/*
 * Runs the store against a temporary database and folder, and checks what survives a second
 * opening, a damaged or unreadable file, and the deletion of audio. `setUp` gives one store plus
 * `open`, which builds another on the same database and folder and so plays a restart. The clock
 * stands still at day 40, and warnings go to a list.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { meetingRecord } from '../../testing/meeting-record'
import { tempDb, tempFolder } from '../../testing/temp-db'
import { createMeetingStore } from './meeting-store'

const DAY = 86_400_000
const SAID = meetingRecord({ runs: [{ speaker: 0, start: 0, end: 1, text: '안녕', lang: '' }] })

const setUp = () => {
  const [db, rootDir] = [tempDb(), tempFolder()]
  const warnings: string[] = []
  const open = () =>
    createMeetingStore({ db, rootDir, now: () => 40 * DAY, log: (line) => warnings.push(line) })
  return { db, open, warnings, store: open(), detail: path.join(rootDir, 'm1', 'meeting.json') }
}

test('records come back after a restart, latest first, but for a row of an unknown status', () => {
  const { db, store, open, warnings } = setUp()
  const failed = meetingRecord({
    id: 'm2',
    startedAt: 1,
    status: 'failed',
    error: 'x',
    source: 'import',
    projectId: 'p',
  })
  for (const record of [failed, SAID, meetingRecord({ id: 'm3' })]) store.save(record)
  // The type of `save` allows known statuses only, so the row is changed with SQL.
  db.exec(`UPDATE meetings SET status = 'paused' WHERE id = 'm3'`)
  expect(open().list()).toEqual([SAID, failed])
  expect(warnings).toEqual(['[meeting] unknown status skipped: m3'])
})

// Three kinds of damage: JSON that is cut off, a file that names another meeting, and a list with
// an entry that is no object.
test.each(['{"half', JSON.stringify({ ...SAID, id: 'other' }), JSON.stringify({ ...SAID, runs: [null] })])(
  'a broken detail loads empty and is moved aside before the next save: %#',
  (broken) => {
    const { store, open, warnings, detail } = setUp()
    store.save(SAID)
    writeFileSync(detail, broken)
    const reopened = open()
    // This save moves the damaged file; opening the store leaves it in place.
    expect(reopened.save(reopened.getOrThrow('m1'))).toMatchObject({ status: 'done', runs: [] })
    expect(warnings).toEqual(['[meeting] unreadable meeting detail: m1'])
    const folder = path.dirname(detail)
    // 'meeting.broken-…' sorts before 'meeting.json', so the first name is the file that was moved
    // aside.
    expect(readFileSync(path.join(folder, readdirSync(folder).sort()[0] ?? ''), 'utf8')).toBe(broken)
  },
)

test('a detail that cannot be read just now is never overwritten, and comes back', () => {
  const { store, open, detail } = setUp()
  store.save(SAID)
  renameSync(detail, `${detail}.away`)
  // A folder under the file's name makes the read fail, which differs from a missing file.
  mkdirSync(detail)
  const reopened = open()
  const empty = reopened.getOrThrow('m1')
  rmdirSync(detail)
  renameSync(`${detail}.away`, detail)
  // The file is readable again, but `save` throws the error kept from the last read without trying
  // anew, so the empty copy cannot replace the transcript. `getOrThrow` in the next line does read
  // again and clears the error.
  expect(() => reopened.save(empty)).toThrow('EISDIR')
  expect(reopened.save(reopened.getOrThrow('m1'))).toEqual(SAID)
})

test('the sweep takes only the audio of done meetings with minutes that are thirty days old', () => {
  const { store } = setUp()
  const old = { startedAt: 10 * DAY, minutesPath: 'm.md' }
  // At day 40, `old` is exactly 30 days old and goes, while `young` is one millisecond short.
  // `imported` counts from the time its audio file was written, which is the real present and far
  // after the fixed clock.
  const meetings = {
    old,
    young: { ...old, startedAt: 10 * DAY + 1 },
    bare: { startedAt: 0 },
    imported: { ...old, source: 'import' as const },
    failed: { ...old, status: 'failed' as const },
  }
  for (const [id, given] of Object.entries(meetings)) {
    store.save(meetingRecord({ id, ...given }))
    writeFileSync(store.audioPath(id), 'sound')
  }
  expect(store.sweepExpiredAudio()).toEqual([])
  store.setSettings({ audioRetention: 'after-30-days' })
  expect(store.sweepExpiredAudio()).toEqual(['old'])
  expect(Object.keys(meetings).filter((id) => store.hasAudio(id))).toEqual([
    'young',
    'bare',
    'imported',
    'failed',
  ])
})

test.each([
  ['is deleted', '안녕하세요', false],
  ['stays when no word was heard in it', '', true],
])('the audio that goes with the minutes %s', (_, text, stays) => {
  const { store } = setUp()
  store.setSettings({ audioRetention: 'after-minutes' })
  const runs = [{ start: 0, end: 1, speaker: 0, text, lang: 'ko' }]
  store.save(meetingRecord({ status: 'processing', runs }))
  writeFileSync(store.audioPath('m1'), 'sound')
  store.setMinutes('m1', 'm.md')
  expect(store.hasAudio('m1')).toBe(stays)
})

test('the audio goes only after the meeting is done, and a failure to delete it fails nothing', () => {
  const { db, store } = setUp()
  store.setSettings({ audioRetention: 'after-minutes' })
  for (const id of ['m1', 'm2']) store.save(meetingRecord({ id, status: 'processing' }))
  // `rmSync` without `recursive` cannot remove a folder, so deleting this audio fails.
  mkdirSync(store.audioPath('m1'))
  expect(store.setMinutes('m1', 'm.md')).toMatchObject({ status: 'done', minutesPath: 'm.md' })
  writeFileSync(store.audioPath('m2'), 'sound')
  // The row can no longer be written, so `setMinutes` throws before it gets to the audio.
  db.pragma('query_only = true')
  expect(() => store.setMinutes('m2', 'm.md')).toThrow('readonly')
  expect(store.hasAudio('m2')).toBe(true)
})
