/*
 * Checks that `screenLine` reduces raw terminal output to the text left on screen, and that
 * `lastLines` returns its end within a line and a character limit. Each table row gives the input
 * first and the expected text last.
 */
import { expect, test } from 'vitest'
import { lastLines, screenLine } from './screen-text'

test.each([
  ['\x1b[1;32mgreen\x1b[0m \x1b(Btext\x1b=\r', 'green text'],
  ['10%...\r100%\x1b[K', '100%'],
  ['abcd\r\x1b[2KX', 'X'],
  ['$ echo helo w\x1b[3D\x1b[1@l', '$ echo hello w'],
  ['~> \r\x1b[3Ccd aa1\x1b[2D\x1b[P\x1b[999C\r', '~> cd a1'],
  ['⠙\x1b[1G⠹\x1b[1G\x1b[0Kdone', 'done'],
  ['\x1b]0;title\x07a\x1b]8;;x\x1b\\b\x1bP1$r\x1b\\c\x1b', 'abc'],
  ['ab\b\b\bX\x07\x7f\x00', 'Xb'],
  ['a\tb  ', 'a\tb'],
  ['한글\bx', '한 x'],
  ['한글\rx', 'x 글'],
  ['a한b\r가', '가 b'],
  ['🙂!\b\b\bok', 'ok!'],
])('%j shows as %j', (line, shown) => {
  expect(screenLine(line)).toBe(shown)
})

test('strings that never end and endless edits are read without stalling', () => {
  const start = process.cpuUsage() // not slowed down by other programs
  // An opener without an end is dropped as a two-character escape, so no text remains.
  expect(screenLine('\x1b]\x1bP'.repeat(50_000))).toBe('')
  expect(screenLine(`${'a'.repeat(50_000)}\r${'\x1b[999@\x1b[P\x1b[X'.repeat(10_000)}\x1b[2K`)).toBe('')
  expect(process.cpuUsage(start).user).toBeLessThan(2_000_000)
})

// Line counts are rounded down but are at least 1: 2.9 reads two lines, 0 reads one.
test.each([
  ['a\nb\n\nc\n\n', 2.9, 99, '\nc'],
  ['a\nb', 0, 99, 'b'],
  ['abcdef', 1, 3, '…(cut)\ndef'],
  ['a🙂b', 1, 2, '…(cut)\nb'],
])('the last lines of %j (%d lines, %d characters)', (text, lines, maxChars, last) => {
  expect(lastLines(text, lines, maxChars)).toBe(last)
})
