/*
 * Checks that long records are cut into parts by UTF-8 size without breaking characters, and that
 * the collector restores them or reports an error and starts afresh.
 */
import { expect, test } from 'vitest'
import { PartCollector, splitReply } from './reply-parts'

test('a record that fits to the byte goes whole, and one byte more is split', () => {
  const record = { id: 'a', result: '가'.repeat(20) }
  // The JSON has 42 UTF-16 units but 82 bytes. Since 42 * 3 exceeds 82, only the real encoding can
  // decide.
  const size = new Blob([JSON.stringify(record)]).size
  expect(splitReply(record, size)).toEqual([JSON.stringify(record)])
  expect(splitReply(record, size - 1).length).toBeGreaterThan(1)
})

test('parts never separate an emoji, and join to the record', () => {
  const record = { id: 'a', result: '😀x😀😀xx😀' }
  const parts = splitReply(record, 8).map((text) => JSON.parse(text))
  // With the `u` flag this class matches only a lone surrogate, so whole emoji pass.
  for (const { text } of parts) expect(text).not.toMatch(/\p{Surrogate}/u)
  const collector = new PartCollector()
  expect(parts.map((part) => collector.add(part)).filter(Boolean)).toEqual([record])
})

test.each([
  ['a late start', [1], 2, 'reply_parts_out_of_order'],
  ['a repeat', [0, 0], 2, 'reply_parts_out_of_order'],
  ['too many parts', [0], 1025, 'reply_parts_out_of_order'],
  ['no JSON', [0, 1], 2, 'reply_parts_invalid'],
])('%s gives an error and forgets the id', (_name, order, parts, error) => {
  const collector = new PartCollector()
  const taken = order.map((part) => collector.add({ id: 'a', part, parts, text: '{' }))
  expect(taken.at(-1)).toEqual({ id: 'a', error })
  // Part 0 is accepted only if the failed `add` left no texts under this id.
  expect(collector.add({ id: 'a', part: 0, parts: 1, text: '{"id":"a"}' })).toEqual({ id: 'a' })
})
