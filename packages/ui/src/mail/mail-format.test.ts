import { expect, test } from 'vitest'
import { decodeEntities, personName, replySubject, shortDate } from './mail-format'

test.each([
  ['김민준 <a@x.kr>, 이서연 <b@x.kr>', '김민준'],
  ['"Kim, Minjun" <a@x.kr>', 'Kim, Minjun'],
  ['<a@x.kr>', 'a@x.kr'],
  ['a@x.kr, b@x.kr', 'a@x.kr'],
])('%s is shown as %s', (header, name) => expect(personName(header)).toBe(name))

// A regular expression with quadratic run time would take minutes here.
test('a sender full of blanks does not hold the page up', () =>
  expect(personName(`a${' '.repeat(500_000)}b`)).toHaveLength(500_002))

test('a date says only what differs from today', () => {
  const dates = [new Date(2026, 2, 5, 9, 7), new Date(2026, 0, 2), new Date(2025, 2, 5), new Date(0)]
  expect(dates.map((date) => shortDate(+date, +new Date(2026, 2, 5)))).toEqual([
    '09:07',
    '1월 2일',
    '2025. 3. 5.',
    '',
  ])
})

test('entities are decoded once, and one that is no character stays', () =>
  expect(decodeEntities('&#39;&lt;&amp;lt;&#128512;&#99999999;')).toBe("'<&lt;😀&#99999999;"))

test('a reply has one "Re:"', () =>
  expect(['RE:견적', 're : 견적'].map(replySubject)).toEqual(['RE:견적', 'Re: re : 견적']))
