/*
 * Pins the codes of two requests; the second shows that leading zeros are kept.
 */
import { expect, test } from 'vitest'
import { toB64 } from '../bytes'
import { confirmCode } from './confirm-code'

test.each([
  ['abc', '280268'],
  ['r430', '000347'],
])('request %s with a key of zeros shows %s', async (id, code) => {
  expect(await confirmCode(id, toB64(new Uint8Array(32)))).toBe(code)
})
