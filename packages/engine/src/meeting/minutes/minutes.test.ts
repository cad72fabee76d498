import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { meetingRecord } from '../../../testing/meeting-record'
import { tempFolder } from '../../../testing/temp-db'
import { movedMinutes, readMinutes, rewriteMinutes, writeMinutes } from './minutes-file'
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
  const runs = [
    run(0, 10, 11, '먼'),
    run(0, 18, 19, '가\n 나'),
    run(0, 20, 24, '😀'.repeat(201)),
    run(0, 26, 27, '뒤'),
  ]
  const textsAt = (at: number) => noteContext(meetingRecord({ runs }), at).map(({ text }) => text)
  expect(textsAt(22)).toEqual(['가 나', `${'😀'.repeat(200)}…`, '뒤'])
  expect(textsAt(4)).toEqual([])
})

test('a long Korean name fits the file system, also with its number', () => {
  const folder = tempFolder()
  const record = meetingRecord({ importedFileName: `a/b${'회'.repeat(200)}` })
  const names = [1, 2].map(() => path.basename(writeMinutes(folder, record)))
  const name = `회의록 · 2026-03-05 14-07 · 2분 · a-b${'회'.repeat(45)}`
  expect(names).toEqual([`${name}.md`, `${name} (2).md`])
})

test('minutes that stayed on another PC are written anew, deleted ones are not', () => {
  const folder = tempFolder()
  const placed = (minutesPath: string) => movedMinutes(meetingRecord({ minutesPath }), folder, [])
  expect(placed(path.join(folder, 'gone.md'))).toBeUndefined()
  for (const old of ['C:\\Users\\kim\\minutes.md', path.join(folder, '../kim/minutes.md')]) {
    const file = String(placed(old))
    expect([path.dirname(file), readFileSync(file, 'utf8')]).toEqual([
      folder,
      renderMeetingMarkdown(meetingRecord()),
    ])
    rmSync(file)
  }
})

test('what the person corrected in the minutes outlasts new names and notes', () => {
  const folder = tempFolder()
  const before = meetingRecord({
    minutesPath: path.join(folder, '회의.md'),
    clusters: [cluster(0, '', null), cluster(1, '', null)],
    runs: [run(0, 0, 9, '굼요일까지 해요'), run(1, 10, 12, '네'), run(0, 20, 25, '끝')],
    notes: [note(5, '마감')],
  })
  const file = writeMinutes(folder, before)
  const corrected = readFileSync(file, 'utf8')
    .replace('00:00\n굼요일', '00:00\n금요일')
    .replace('## 메모', '## 요약\n\n화자 1이 맡아요\n\n## 메모')
    .replace(/$/, '\n결정: 금요일 마감\n')
  writeFileSync(file, corrected)
  rewriteMinutes(before, before)
  expect(readFileSync(file, 'utf8')).toBe(corrected)
  expect(readMinutes(before)).toContain('  - 00:00 **화자 1** 금요일까지 해요')

  const after = {
    ...before,
    clusters: [cluster(0, '김하늘', 'p'), cluster(1, '', null)],
    notes: [...(before.notes ?? []), note(90, '새 메모')],
  }
  expect(rewriteMinutes(before, after).runs[0]?.text).toBe('금요일까지 해요')
  expect(readdirSync(folder)).toEqual(['회의.md'])
  expect(readFileSync(file, 'utf8')).toBe(`# 회의록 · 2026-03-05 14:07 · 2분

**일시** 2026-03-05 14:07 · 2분

**말한 사람** 김하늘 1분 · 화자 2 1분

받아쓰기: 이 PC에서

이 문서는 녹음에서 자동으로 만들어졌어요. 녹음 파일은 녹음한 PC에만 있어요.

## 요약

화자 1이 맡아요

## 메모

- **00:05** 마감
  - 00:00 **김하늘** 금요일까지 해요
  - 00:10 **화자 2** 네
- **01:30** 새 메모
  - 00:20 **김하늘** 끝

## 대화

**김하늘** 00:00
금요일까지 해요

> 📝 **메모 00:05** 마감

**화자 2** 00:10
네

**김하늘** 00:20
끝

결정: 금요일 마감

> 📝 **메모 01:30** 새 메모
`)
})

test('a name that the person wrote into the minutes counts for new notes, until they give another', () => {
  const minutesPath = path.join(tempFolder(), '회의.md')
  const runs = [run(0, 0, 9, '안녕하세요'), run(1, 10, 12, '네'), run(0, 20, 25, '끝')]
  const before = meetingRecord({ minutesPath, runs, clusters: [cluster(0, '', null), cluster(1, '', null)] })
  writeMinutes(tempFolder(), before)
  const corrected = readFileSync(minutesPath, 'utf8')
    .replaceAll('화자 1', '민준')
    .replace('**화자 2** 00:10\n네', '**김하늘** 00:10\nC# 좋아요\n\n덧붙임')
  writeFileSync(minutesPath, corrected)
  const noted = rewriteMinutes(before, { ...before, notes: [note(22, '메모')] })
  expect(readFileSync(minutesPath, 'utf8')).toContain('  - 00:10 **김하늘** 네\n  - 00:20 **민준** 끝')

  const clusters = noted.clusters.map((one) => (one.speaker === 0 ? { ...one, label: '김민준' } : one))
  rewriteMinutes(noted, { ...noted, clusters })
  const minutes = readFileSync(minutesPath, 'utf8')
  expect([minutes.match(/\*\*김민준\*\*/g), minutes.match(/ 민준|\*민준/g)]).toEqual([
    Array(4).fill('**김민준**'),
    null,
  ])
})
