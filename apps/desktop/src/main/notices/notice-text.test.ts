/*
 * Checks that Markdown marks go while look-alikes such as -3도 and 2*3*4 stay, and that long texts
 * are cut.
 */
import { expect, test } from 'vitest'
import { cutText, plainText } from './notice-text'

test.for([
  ['앞\n```ts\nconst a = 1\n```\n`뒤`', '앞 const a = 1 뒤'],
  ['![그림](a.png) [글](https://example.com)', '그림 글'],
  ['## 제목\n> 인용\n  - 하나\n2) 둘\n-3도', '제목 인용 하나 둘 -3도'],
  ['**굵게** __밑줄__ ~~지움~~ *기울임* _이것_', '굵게 밑줄 지움 기울임 이것'],
  ['snake_case_name 2*3*4', 'snake_case_name 2*3*4'],
])('%j reads as plain text', ([markdown = '', plain]) => expect(plainText(markdown)).toBe(plain))

test('a text is cut between the characters that a reader sees', () => {
  // The family emoji counts as one character; the space in the second text makes three.
  expect([cutText('👨‍👩‍👧가', 2), cutText('👨‍👩‍👧 가', 2)]).toEqual(['👨‍👩‍👧가', '👨‍👩‍👧…'])
})
