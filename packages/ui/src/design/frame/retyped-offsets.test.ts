/*
 * Checks three ways of carrying element offsets from an old page to a new one, from the strictest
 * to the most tolerant. Small pages are built as strings with an offset mark in each element, and
 * the resulting maps are compared entry by entry.
 */
import { expect, test } from 'vitest'
import { offsetsAround, offsetsInOrder, retypedOffsets } from './retyped-offsets'

/**
 * The `>` inside the quoted title must not be taken for the end of the start tag.
 */
const page = (title: string, rest = '<p data-pmx-at="40">둘</p>') =>
  `<main data-pmx-at="0"><h1 data-pmx-at="6" title="a > b">${title}</h1>${rest}</main>`
const words = { at: 6, text: '<하나>' }
const typed = '&lt;하나&gt;'

test('offsets are carried over typed words, and over nothing else', () => {
  const after = page(typed, '<p data-pmx-at="52">둘</p>')
  expect([...(retypedOffsets(page('일'), after, words) ?? [])]).toEqual([
    [0, 0],
    [6, 6],
    [40, 52],
  ])
  // Each page breaks one condition: other words than those typed, another element's text, its tag
  // name, one element more, one fewer.
  for (const other of [
    page('하나'),
    page(typed, '<p data-pmx-at="52">셋</p>'),
    page(typed, '<b data-pmx-at="52">둘</b>'),
    page(typed, '<p data-pmx-at="52">둘</p><p data-pmx-at="62">셋</p>'),
    page(typed, ''),
  ])
    expect(retypedOffsets(page('일'), other, words)).toBeNull()

  const styled = page('하나\n둘').replace('title=', 'style="white-space: pre-line" title=')
  // The typed separator U+2028 stands in the page as a newline, and the added style is accepted
  // only because of it.
  expect(retypedOffsets(page('일'), styled, { at: 6, text: '하나\u2028둘' })?.get(40)).toBe(40)
})

test('offsets are carried over a change that keeps the elements, also past new notes at the end', () => {
  const after = page('일', '<p data-pmx-at="60" style="color: red">둘</p><aside data-pmx-at="99">말</aside>')
  expect([...(offsetsInOrder(page('일'), after) ?? [])]).toEqual([
    [0, 0],
    [6, 6],
    [40, 60],
  ])
  // The other way round, four elements would have to fit into three.
  expect(offsetsInOrder(after, page('일'))).toBeNull()
})

test("offsets are carried over another's change of other elements, but not to those", () => {
  const list = (...words: string[]) =>
    page('일', words.map((word, n) => `<p data-pmx-at="${40 + n * 20}">${word}</p>`).join(''))
  // The heading has a new attribute but is the element asked for, so 6 is kept. The one at 60 has
  // new text and is left out.
  const after = list('둘', '넷').replace('title="a > b"', 'class="big"').replace('"40"', '"42"')
  expect([...(offsetsAround(list('둘', '셋'), after, 6) ?? [])]).toEqual([
    [0, 0],
    [6, 6],
    [40, 42],
  ])
  // The first page changes the heading's own text; the second adds an element and changes the
  // heading's tag, so no description matches.
  for (const other of [list('둘', '셋').replace('일', '이'), list('둘', '셋', '넷').replace('<h1', '<h2')])
    expect(offsetsAround(list('둘', '셋'), other, 6)).toBeNull()

  // After elements were added, removed or moved, one is found again that looks like no other.
  const [twins, more] = [list('둘', '셋', '셋'), list('넷', '셋', '둘', '셋')]
  // `둘` occurs once in both pages and moves from 40 to 80. `셋` occurs twice, so neither of them is
  // mapped.
  expect([...(offsetsAround(twins, more, 6) ?? [])]).toEqual([
    [0, 0],
    [6, 6],
    [40, 80],
  ])
  expect(offsetsAround(twins, more, 60)).toBeNull()
  // With a changed attribute the full description no longer matches, so the heading is found by
  // its tag name and words.
  expect(offsetsAround(twins, more.replace('title="a > b"', 'class="big"'), 6)?.get(6)).toBe(6)
})
