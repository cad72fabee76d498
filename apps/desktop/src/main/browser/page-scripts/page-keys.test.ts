import { expect, test } from 'vitest'
import { cutText, hasKeyLike } from './key-words'
import { PageKeys } from './page-keys'

const id = (length: number) => 'a1B'.repeat(30).slice(0, length)

test.each([
  [id(20), true],
  [id(19), false],
  ['abcdefghijklmnopqrstuvwxyz', false],
  ['2026-02-03-spring-sale-page-2', false],
  ['abcDEF123+ghiJKL456/mnoPQR789+x=', true],
  [`https://docs.google.com/document/d/${id(44)}/edit?tab=1`, false],
  [`https://drive.google.com/drive/u/0/folders/${id(33)}`, false],
  [`https://docs.google.com/forms/d/e/${id(56)}/viewform`, false],
  [id(44), true],
  [`https://docs.google.com/document/d/${id(40)}`, true],
  [`https://docs.google.com/document/d/${id(44)}/${id(20)}`, true],
  [`https://xdocs.google.com/document/d/${id(44)}`, true],
])('%s looks like a key: %s', (text, expected) => {
  expect(hasKeyLike(`보세요: ${text} 끝`)).toBe(expected)
})

test.each([
  [`abc ${id(40)}`, 20, 'abc '],
  ['abc def ghi', 7, 'abc def'],
  ['가나다라', 3, '가나다'],
  ['가😀', 2, '가'],
  [id(40), 40, id(40)],
])('%s is cut at %i', (text, max, expected) => {
  expect(cutText(text, max)).toBe(expected)
})

test('a word keeps its label on every site, and gets none without a site', () => {
  const keys = new PageKeys()
  expect(keys.hide(`${id(30)}.`, null)).toBe('[hidden key].')
  expect(keys.hide(`a ${id(20)} b ${id(21)}`, 'https://a')).toBe('a [hidden key k1] b [hidden key k2]')
  expect(keys.hide(id(21), 'https://b')).toBe('[hidden key k2]')
  for (const handle of [' k2 ', 'hidden key k2', '[hidden key k2]']) {
    expect(keys.value(handle)).toEqual({ value: id(21), origins: ['https://a', 'https://b'] })
  }
})

test('the oldest word goes when there are more than 200', () => {
  const keys = new PageKeys()
  for (let n = 1; n <= 201; n++) keys.hide(id(20) + n, 'https://a')
  expect(['k1', 'k2', 'k201'].map((label) => keys.value(label)?.value)).toEqual([
    undefined,
    `${id(20)}2`,
    `${id(20)}201`,
  ])
})
