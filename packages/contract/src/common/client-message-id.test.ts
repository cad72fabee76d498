/*
 * Fixes the exact layout of the ids with given times and random bytes, then their order.
 */
import { expect, test } from 'vitest'
import { clientMessageId } from './client-message-id'
import { isUuid } from './uuid'

test('message ids are version 7 ids that sort by their time', () => {
  // With every random bit set, the version digit must still be 7 and the variant byte 0xbf.
  const ones = new Uint8Array(16).fill(0xff)
  expect(clientMessageId(0, ones)).toBe('00000000-0000-7fff-bfff-ffffffffffff')
  expect(clientMessageId(0x0198c0de1234, new Uint8Array(16))).toBe('0198c0de-1234-7000-8000-000000000000')
  const [earlier, later] = [clientMessageId(1000), clientMessageId(1001)]
  expect(earlier < later && isUuid(earlier)).toBe(true)
})
