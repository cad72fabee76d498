/*
 * Checks the base64 helpers in both directions and marks where the forgiving and the strict
 * decoder differ.
 */
import { expect, test } from 'vitest'
import { decodeCanonicalB64, fromB64, fromUtf8, isCanonicalB64, relayHostIdFor, toB64, utf8 } from './bytes'

test.each([
  ['', ''],
  ['f', 'Zg=='],
  ['fo', 'Zm8='],
  ['foobar', 'Zm9vYmFy'],
])('"%s" is "%s", as in RFC 4648', (plain, encoded) => {
  expect(toB64(utf8(plain))).toBe(encoded)
  expect(fromUtf8(fromB64(encoded))).toBe(plain)
  expect(isCanonicalB64(encoded)).toBe(true)
})

// "Zh==" differs from "Zg==" only in bits beyond the first byte, which decoding drops.
test.each(['Zg', ' Z\ng= =', 'Zh=='])('only the forgiving decoder takes %j', (text) => {
  expect(fromUtf8(fromB64(text))).toBe('f')
  expect(decodeCanonicalB64(text, 1)).toBeUndefined()
})

test.each(['Zg=', 'Z', '-_-_', 'Zg!=', 'Z===', 'Zg==Zg=='])('no decoder takes %j', (text) => {
  expect(() => fromB64(text)).toThrow()
  expect(isCanonicalB64(text)).toBe(false)
  // Lengths 1 to 3 all call for four characters, so "-_-_" passes the length check and fails only
  // on encoding back.
  for (const length of [1, 2, 3]) expect(decodeCanonicalB64(text, length)).toBeUndefined()
})

// Sixteen characters of six bits hold the first 12 bytes of the hash.
test('the relay host id begins the base64url of the SHA-256', async () => {
  expect(await relayHostIdFor(utf8('abc'))).toBe('ungWv48Bz-pBQUDe')
})
