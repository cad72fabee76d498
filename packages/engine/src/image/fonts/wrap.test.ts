/*
 * Checks wrap against a table of texts, widths and expected lines, with a simple measure whose
 * results can be counted by hand.
 */
import { expect, test } from 'vitest'
import { wrap } from './wrap'

/** Letters are 10 pixels wide, blanks 5. */
const measure = (text: string) => [...text].reduce((width, char) => width + (char === ' ' ? 5 : 10), 0)

// "자막 자막" measures 20 + 5 + 20 = 45. At 20 its first word still fits, since the blank behind it is
// not counted. The family emoji has five code points, so it measures 50 but must stay whole.
test.each<[string, string, number, string[]]>([
  ['a blank behind the last word that fits', '자막 자막', 20, ['자막', '자막']],
  ['a line that fits whole', '자막 자막', 45, ['자막 자막']],
  ['a first word that is too wide', '가나다라마 바', 24, ['가나', '다라', '마', '바']],
  ['a later word that is too wide', '가 나다라마 바', 25, ['가', '나다', '라마', '바']],
  ['what is left of a wide word goes on', '가나다라마 바', 40, ['가나다라', '마 바']],
  ['blanks at a break', '가나   다라', 25, ['가나', '다라']],
  ['indented, then too wide', ' 가나다', 20, ['가나', '다']],
  ['line breaks of both kinds, and an empty line', '가\r\n나\n\n다 ', 99, ['가', '나', '', '다']],
  ['nothing', '', 9, ['']],
  ['no room for a single letter', '가나', 5, ['가', '나']],
  ['letters of several characters', '👨‍👩‍👧a', 25, ['👨‍👩‍👧', 'a']],
])('%s', (_, text, most, lines) => {
  expect(wrap(text, measure, most)).toEqual(lines)
})
