/*
 * Runs `pack` and `unpack` in one process, without a page, and compares what arrives with what was
 * sent.
 */
import { expect, test } from 'vitest'
import { wireFormat } from './wire-format'

const { pack, unpack } = wireFormat()
const sendAndReceive = (value: unknown) => unpack(pack(value))

test('typed arrays, buffers and undefined arrive as they were', () => {
  // These are 40,000 bytes, so `toBase64` has to join two chunks of at most 32,768.
  const samples = Float32Array.from({ length: 10_000 }, (_, index) => Math.sin(index))
  const value = {
    samples,
    part: new Uint8Array([9, 1, 2, 9]).subarray(1, 3),
    raw: new Uint8Array([0, 255]).buffer,
    args: ['한글', undefined, null, { deep: [new Int16Array([-1])] }],
  }
  expect(sendAndReceive(value)).toEqual(value)
  expect((sendAndReceive([undefined, 1]) as unknown[]).map((item) => typeof item)).toEqual([
    'undefined',
    'number',
  ])
  expect(sendAndReceive(Buffer.from('가'))).toEqual(new Uint8Array(Buffer.from('가')))
})

test('the sender keeps its value, and a name in a value cannot change what arrives', () => {
  const value = { bytes: new Uint8Array([1]), list: [undefined] }
  pack(value)
  expect(value).toEqual({ bytes: new Uint8Array([1]), list: [undefined] })

  // `JSON.parse` makes "__proto__" an ordinary key of the object. Types are looked up in a `Map`,
  // which finds no inherited "constructor", so that record stays as it is.
  const odd = unpack(
    '{"__proto__":{"admin":true},"mark":{"pelmoria:type":"constructor","data":"eA=="}}',
  ) as object
  expect('admin' in odd).toBe(false)
  expect(odd).toHaveProperty('mark.data', 'eA==')
})
