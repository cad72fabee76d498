/*
 * Checks how a meeting record becomes minutes in Markdown and how the file on disk follows later
 * changes to the record. The first tests render records in memory and compare exact text,
 * including which runs are quoted under a note. The others go through real files in temporary
 * folders: `writeAndEdit` writes minutes, alters them as a person would, and the test then calls
 * `rewriteMinutes` with the record before and after a change. What counts is whether the file
 * still matches what was written: untouched minutes are replaced whole, edited ones are only
 * patched.
 */
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import iconv from 'iconv-lite'
import { expect, test } from 'vitest'
import { meetingRecord } from '../../../testing/meeting-record'
import { tempFolder } from '../../../testing/temp-db'
import { readMinutes, rewriteMinutes, writeMinutes } from './minutes-file'
import { noteContext } from './note-context'
import { renderMeetingMarkdown } from './render-minutes'

const run = (speaker: number, start: number, end: number, text: string) => ({
  speaker,
  start,
  end,
  text,
  lang: '',
})
const note = (at: number, text: string) => ({ id: text, at, text, createdAt: 0 })
const cluster = (speaker: number, label: string, profileId: string | null) => ({
  speaker,
  label,
  profileId,
  seconds: 50,
  embedding: null,
})

test('the minutes hold the header, the notes with what was said around them, and the conversation', () => {
  // Speakers 0 and 2 share the profile 'p', so both appear under the first one's label and their
  // 50 + 50 seconds count as 2 minutes. Speaker 1 has no label and is numbered from one, as 화자 2.
  // The blank run must vanish, and the notes are given out of order to show that they get sorted.
  const record = meetingRecord({
    captureGaps: 2,
    clusters: [cluster(0, '하늘', 'p'), cluster(1, '', null), cluster(2, '옛 이름', 'p')],
    runs: [
      run(0, 0, 9, ' 안녕하세요 '),
      run(1, 12.5, 15, '네'),
      run(1, 16, 17, ' '),
      run(2, 6005, 6009, '끝'),
    ],
    notes: [note(7000, '나중'), note(12.5, '첫 줄 \n 둘째 줄')],
  })
  // The note at 7000 s has no run within reach, so it quotes the last one before it, at 6005 s or
  // 100:05. The note at 12.5 s follows the passage that starts at that same moment, because only
  // notes strictly earlier than a passage go before it.
  expect(renderMeetingMarkdown(record)).toBe(`# 회의록 · 2026-03-05 14:07 · 2분

**일시** 2026-03-05 14:07 · 2분

**말한 사람** 하늘 2분 · 화자 2 1분

녹음에 끊김이 있었어요 (2회)

받아쓰기: 이 PC에서

이 문서는 녹음에서 자동으로 만들어졌어요. 녹음 파일은 녹음한 PC에만 있어요.

## 메모

- **00:12** 첫 줄 / 둘째 줄
  - 00:00 **하늘** 안녕하세요
  - 00:12 **화자 2** 네
- **116:40** 나중
  - 100:05 **하늘** 끝

## 대화

**하늘** 00:00
안녕하세요

**화자 2** 00:12
네

> 📝 **메모 00:12** 첫 줄 / 둘째 줄

**하늘** 100:05
끝

> 📝 **메모 116:40** 나중
`)
  expect(renderMeetingMarkdown(meetingRecord({ notes: [note(1, '조용')] }))).toMatch(
    /## 메모\n\n- \*\*00:01\*\* 조용\n\n## 대화\n\n말소리를 찾지 못했어요\n\n> 📝 \*\*메모 00:01\*\* 조용\n$/,
  )
})

test('the context of a note is the three nearest runs, each cut to 200 whole characters', () => {
  // For a note at 22 s all four runs lie within the window, at distances of 11, 3, 0 and 4
  // seconds, so the first is dropped. An emoji takes two UTF-16 units, so a cut by string length
  // would keep only half as many, and an odd limit would split one.
  const runs = [
    run(0, 10, 11, '먼'),
    run(0, 18, 19, '가\n 나'),
    run(0, 20, 24, '😀'.repeat(201)),
    run(0, 26, 27, '뒤'),
  ]
  const textsAt = (at: number) => noteContext(meetingRecord({ runs }), at).map(({ text }) => text)
  expect(textsAt(22)).toEqual(['가 나', `${'😀'.repeat(200)}…`, '뒤'])
  // The earliest run starts at 10 s, beyond the 5 seconds allowed after the note, and no earlier
  // run exists to fall back on.
  expect(textsAt(4)).toEqual([])
})

test('a long Korean name fits the file system, also with its number', () => {
  const folder = tempFolder()
  // Each Hangul syllable takes three bytes in UTF-8, so 200 of them make 600 bytes, while common
  // file systems allow 255 per name. The slash must not survive either, as it would split the name
  // into folders.
  const record = meetingRecord({ importedFileName: `a/b${'회'.repeat(200)}` })
  const names = [1, 2].map(() => path.basename(writeMinutes(folder, record)))
  const name = `회의록 · 2026-03-05 14-07 · 2분 · a-b${'회'.repeat(45)}`
  expect(names).toEqual([`${name}.md`, `${name} (2).md`])
})

/** Writes minutes with two speakers and a note, and then changes the file with `edit`, as the person would. */
const writeAndEdit = (edit: (text: string) => string) => {
  // The note at 5 s quotes the runs at 0 s and at 10 s, since a run may start up to 5 seconds
  // after the note. The second speaker's words therefore stand in two places, and an edit that
  // removes them has to touch both.
  const record = meetingRecord({
    minutesPath: path.join(tempFolder(), '회의.md'),
    clusters: [cluster(0, '', null), cluster(1, '', null)],
    runs: [run(0, 0, 9, '금요일까지 해요'), run(1, 10, 12, '이건 빼 주세요'), run(0, 20, 25, '끝')],
    notes: [note(5, '마감')],
  })
  const file = writeMinutes('', record)
  writeFileSync(file, edit(readFileSync(file, 'utf8')))
  return { record, file, text: () => readFileSync(file, 'utf8') }
}

test('untouched minutes are written anew, also when a newer version renders them differently', () => {
  const { record, file, text } = writeAndEdit((minutes) => minutes)
  const after = { ...record, notes: [note(21, '새 메모')] }
  const saved = rewriteMinutes(record, after)
  expect(text()).toBe(renderMeetingMarkdown(after))
  // Imitates a file from an older renderer: the text differs from today's rendering, but its
  // SHA-256 matches the digest in the record. That match is enough to treat the file as untouched
  // and replace it whole.
  writeFileSync(file, '옛 모양')
  const old = { ...saved, minutesDigest: createHash('sha256').update('옛 모양').digest('hex') }
  rewriteMinutes(old, record)
  expect(text()).toBe(renderMeetingMarkdown(record))
})

test.each(['\n', '\r\n'])(
  "edited minutes are the person's: only names and notes follow (%j)",
  async (lineBreak) => {
    // The edits drop a passage with its quote, and add a summary that mentions 화자 1 in running
    // text. After the renaming, that sentence must keep its wording, while the names in the
    // speakers line, the quotes and the passages change.
    const { record, file, text } = writeAndEdit((minutes) =>
      minutes
        .replace('**화자 2** 00:10\n이건 빼 주세요\n\n', '')
        .replace('  - 00:10 **화자 2** 이건 빼 주세요\n', '')
        .replace('## 메모', '## 요약\n\n화자 1이 맡아요\n\n## 메모')
        .replaceAll('\n', lineBreak),
    )
    const named = { ...record, clusters: [cluster(0, '김하늘', 'p'), cluster(1, '', null)] }
    const noted = { ...named, notes: [...(record.notes ?? []), note(11, '새 메모')] }
    rewriteMinutes(record, noted)
    expect(text()).toBe(
      `# 회의록 · 2026-03-05 14:07 · 2분

**일시** 2026-03-05 14:07 · 2분

**말한 사람** 김하늘 1분 · 화자 2 1분

받아쓰기: 이 PC에서

이 문서는 녹음에서 자동으로 만들어졌어요. 녹음 파일은 녹음한 PC에만 있어요.

## 요약

화자 1이 맡아요

## 메모

- **00:05** 마감
  - 00:00 **김하늘** 금요일까지 해요

## 대화

**김하늘** 00:00
금요일까지 해요

> 📝 **메모 00:05** 마감

**김하늘** 00:20
끝

> 📝 **메모 00:11** 새 메모
`.replaceAll('\n', lineBreak),
    )
    expect(text()).not.toContain('빼 주세요')
    rewriteMinutes(noted, { ...noted, notes: [] })
    expect(text()).not.toMatch(/마감|새 메모|- 00:00/)
    // A deleted file is not brought back: the very same record object is returned, and reading
    // falls back to a fresh rendering marked `fileGone`.
    rmSync(file)
    expect(rewriteMinutes(noted, named)).toBe(named)
    expect(existsSync(file)).toBe(false)
    expect(await readMinutes(named)).toEqual({ markdown: renderMeetingMarkdown(named), fileGone: true })
  },
)

test('minutes that another program has saved in code page 949 are read as such', async () => {
  const { record, file } = writeAndEdit((minutes) => minutes)
  // The syllable 똠 is missing from the 2350 of KS X 1001, so this text needs the extended range of
  // code page 949.
  writeFileSync(file, iconv.encode('# 똠방각하\n', 'cp949'))
  expect(await readMinutes(record)).toEqual({ markdown: '# 똠방각하\n' })
})

test('a speaker who was the same person as another gets that name in edited minutes', () => {
  // The added mark makes the file differ from what was written, which leads the rewrite down the
  // path for edited minutes.
  const { record, text } = writeAndEdit((minutes) => minutes.replace('끝', '끝!'))
  const runs = record.runs.map((one) => ({ ...one, speaker: 0 }))
  rewriteMinutes(record, { ...record, runs, clusters: [cluster(0, '김하늘', null)] })
  expect(text().match(/화자 \d/g)).toBeNull()
  expect(text()).toContain('**김하늘** 00:10\n이건 빼 주세요')
})

test('a removed note also leaves minutes that the person has cut down to the notes', () => {
  // The `s` flag lets the dot match line breaks, so everything from the conversation heading to
  // the end goes.
  const { record, text } = writeAndEdit((minutes) => minutes.replace(/\n+## 대화.*/s, ''))
  rewriteMinutes(record, { ...record, notes: [] })
  expect(text()).toMatch(/## 메모\n$/)
})

test('no minutes are written to where those of another meeting stood', () => {
  const folder = tempFolder()
  const record = meetingRecord({})
  const first = writeMinutes(folder, record)
  rmSync(first)
  // The path passed as the third argument stays reserved although its file is gone, so the next
  // number is used.
  expect(writeMinutes(folder, record, [first])).toBe(first.replace('.md', ' (2).md'))
})
