/*
 * Tests the way of a subtitle file from its path and bytes to cues, and back to SRT text through a
 * timeline. The files are built in memory with `cue`, so nothing is read from disk.
 */
import { addSubtitles, checkTimeline, type Timeline } from '@pelmoria/contract'
import iconv from 'iconv-lite'
import { expect, test } from 'vitest'
import { parseSrt } from './parse-srt'
import { isSrtPath } from './srt-path'
import { SKIPPED, SRT_COPY } from './texts'
import { srtTime, timelineSrt } from './write-srt'

const bytes = (text: string): Uint8Array => Buffer.from(text)
/**
 * Ends with a line break, so joining cues with another one gives the blank line between blocks.
 * Each cue then takes three lines of the file.
 */
const cue = (from: string, to: string, text = '가'): string => `00:00:0${from} --> 00:00:0${to}\n${text}\n`
const textsOf = (file: Uint8Array, fps?: number): string[] => parseSrt(file, fps).cues.map(({ text }) => text)

// A colon is not among the allowed characters, which rules out drive letters. A leading slash
// makes an empty first segment, and `..` fails because a segment may not begin or end with a dot.
test.each([
  ['자막/ko.SRT', true],
  ['.hidden/a.srt', false],
  ['../a.srt', false],
  ['/a.srt', false],
  ['a.txt', false],
  ['C:a.srt', false],
])('the path %s: %s', (path, allowed) => {
  expect(isSrtPath(path)).toBe(allowed)
})

// The byte-order mark must not reach the text, or the first time line would not match. The letter
// 똠 is in code page 949 but not in the smaller KS X 1001 set.
test.each([
  ['UTF-8 with a mark', Buffer.from(`\uFEFF${cue('1,000', '2,000', '똠방각하')}`)],
  ['the Korean code page', iconv.encode(cue('1,000', '2,000', '똠방각하'), 'cp949')],
  ['UTF-16, little end first', iconv.encode(cue('1,000', '2,000', '똠방각하'), 'utf-16le', { addBOM: true })],
  ['UTF-16, big end first', iconv.encode(cue('1,000', '2,000', '똠방각하'), 'utf-16be', { addBOM: true })],
])('reads %s', (_name, file) => {
  expect(textsOf(file)).toEqual(['똠방각하'])
})

test('a file in no readable encoding, without a cue or too large fails as a whole', () => {
  // 0x80 cannot begin a UTF-8 character, the first two bytes are no UTF-16 mark, and code page 949
  // has no letter for them.
  expect(() => parseSrt(Buffer.from([0x80, 0xff, 0x20]))).toThrow(SRT_COPY.encoding)
  expect(() => parseSrt(bytes('5'))).toThrow(SRT_COPY.none)
  expect(() => parseSrt(new Uint8Array(1024 * 1024 + 1))).toThrow(SRT_COPY.tooBig)
  // All have the same time, so all but the first would be dropped as covered. The error shows that
  // the limit is applied before that.
  const many = Array.from({ length: 2001 }, () => cue('1,000', '2,000')).join('\n')
  expect(() => parseSrt(bytes(many))).toThrow(SRT_COPY.tooMany)
})

test('styles and positions go, running numbers are optional, all line ends read alike', () => {
  // `<s>` is not among the removed tags and stays as text. The second cue has no number, a
  // one-digit hour and bare carriage returns.
  const file = [
    '1\r\n00:00:01.000 --> 00:00:02.000 X1:10 X2:20 Y1:30 Y2:40\r\n{\\an8}<i>Hello</i> <font color="red">Hi</font>\r\n\r\n',
    '0:00:03,000 --> 0:00:04,000\r<s>줄</s>\r둘째\r\r',
  ].join('')
  expect(textsOf(bytes(file))).toEqual(['Hello Hi', '<s>줄</s>\n둘째'])
})

test('a damaged file of open tags is read at once', () => {
  // 900,000 bytes, just within the size limit. The tag pattern stops at the next `<`, so an
  // unclosed tag does not make it scan the rest of the line each time.
  const open = '<font '.repeat(150_000)
  expect(parseSrt(bytes([cue('1,000', '2,000', open), cue('3,000', '4,000')].join('\n')))).toMatchObject({
    cues: [{ at: 3 }],
    skipped: [{ cue: 1, why: SKIPPED.line }],
  })
})

test('cues that cannot be used are listed with their line and reason', () => {
  const file = [
    cue('1,00', '2,000'),
    '00:00:01,000-->00:00:02,000\n가\n',
    '7\n00:00:01,000 --> 00:00:02,000\n',
    cue('1,000', '1,010'),
    cue('1,000', '4,000', '가'.repeat(201)),
    cue('1,000', '4,000', '첫째'),
    cue('2,000', '3,000', '안'),
    cue('2,000', '5,000', '뒤'),
  ].join('\n')
  expect(parseSrt(bytes(file), 30)).toEqual({
    cues: [
      { at: 1, duration: 3, text: '첫째' },
      { at: 4, duration: 1, text: '뒤' },
    ],
    skipped: [
      { cue: 1, line: 1, why: SKIPPED.time },
      { cue: 2, line: 4, why: SKIPPED.time },
      { cue: 3, line: 8, why: SKIPPED.empty },
      { cue: 4, line: 10, why: SKIPPED.shortFrame },
      { cue: 5, line: 13, why: SKIPPED.line },
      { cue: 7, line: 19, why: SKIPPED.covered },
    ],
    skippedCount: 6,
  })
})

test('what was read can be written, and only subtitle tracks are', () => {
  const empty: Timeline = { version: 2, fps: 29.97, width: 1920, height: 1080, media: {}, tracks: [] }
  const file = bytes([cue('1,000', '2,500', '하나\n둘'), cue('2,500', '4,000', '셋')].join('\n'))
  const read = addSubtitles(empty, parseSrt(file, 29.97).cues)
  if (!read.ok) throw new Error(read.why)
  // The times move to whole frames: at 29.97 fps, 1, 2.5 and 4 s become frames 30, 75 and 120,
  // which are 1.001, 2.503 and 4.004 s. Both cues share frame 75, so no gap or overlap appears.
  expect(timelineSrt(read.timeline, checkTimeline(read.timeline))).toBe(
    '1\n00:00:01,001 --> 00:00:02,503\n하나\n둘\n\n2\n00:00:02,503 --> 00:00:04,004\n셋\n',
  )
  const titles = {
    ...read.timeline,
    tracks: read.timeline.tracks.map((track) => ({ ...track, subtitles: false })),
  }
  expect(timelineSrt(titles as Timeline, checkTimeline(titles))).toBeNull()
  expect(srtTime(45, 30)).toBe('00:00:01,500')
})
