/*
 * Checks that a record with a very long text, whole or in parts, is written as bounded pieces that
 * join to the same JSON.
 */
import { expect, test } from 'vitest'
import { holdsLongText, joinedInJson, jsonPieces } from './long-json'

test.each([
  ['a long text', (text: string) => text],
  ['its pieces', (text: string) => joinedInJson([text.slice(0, 400_001), text.slice(400_001)])],
])('%s is written in pieces of the same JSON value', (_, given) => {
  // Each repeat escapes to 6 characters, 1,800,006 in all, so a single piece would break the limit
  // below.
  const text = '"😀\n'.repeat(300_001)
  const value = { id: 'a', none: undefined, result: { list: [1, { b: null }], text, more: 2 } }
  const record = { ...value, result: { ...value.result, text: given(text) } }
  expect(holdsLongText(record)).toBe(true)
  const pieces = [...jsonPieces(record)]
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThan(1_500_000)
  // `toEqual` ignores the undefined `none`, which JSON leaves out.
  expect(JSON.parse(pieces.join(''))).toEqual(value)
  expect(JSON.parse(JSON.stringify(record))).toEqual(value)
})
