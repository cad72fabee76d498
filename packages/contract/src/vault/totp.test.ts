/*
 * Checks the decoding of base32 seeds and the parsing of authenticator keys, either bare or as an
 * address.
 */
import { expect, test } from 'vitest'
import { base32Bytes, base32Seed, parseTotp } from './totp'

const SEED = 'JBSWY3DPEHPK3PXP'
const a = (count: number) => 'A'.repeat(count)

test('base32 is decoded as in RFC 4648', () => {
  const decoded = ['MY', 'MZXQ', 'MZXW6', 'MZXW6YQ', 'MZXW6YTBOI'].map((seed) =>
    String.fromCharCode(...base32Bytes(seed)),
  )
  expect(decoded).toEqual(['f', 'fo', 'foo', 'foob', 'foobar'])
})

// 16 letters give 10 bytes and 205 give 128, the two limits. 26 letters leave a remainder of 2,
// which takes exactly six `=` signs.
test('a seed has 10 to 128 bytes, and no padding or exactly its own', () => {
  expect([a(16), a(205), `${a(26)}======`].map(base32Seed)).toEqual([a(16), a(205), a(26)])
  expect([a(15), a(17), a(207), `${a(26)}=`, `${a(16)}=`, `${a(15)}1`].filter(base32Seed)).toEqual([])
})

test('a bare key and an address', () => {
  const usual = { secret: SEED, algorithm: 'SHA1', digits: 6, period: 30 }
  expect(parseTotp(' jbsw y3dp ehpk 3pxp\n')).toEqual(usual)
  expect(parseTotp(`OTPAUTH://totp/Shop:me?secret=${SEED}&issuer=Shop`)).toEqual(usual)
  // `+` and `%20` both decode to spaces, which are then removed from the seed.
  expect(
    parseTotp('otpauth://totp/x?secret=JBSW+Y3DP%20EHPK3PXP&algorithm=sha512&digits=8&period=300'),
  ).toEqual({
    secret: SEED,
    algorithm: 'SHA512',
    digits: 8,
    period: 300,
  })
})

// A repeated `secret` is refused even when both values agree. The scheme may be in any case, but
// the host must be exactly `totp`.
test.each([
  ...['digits=7', 'period=9', 'period=301', 'period=030', 'algorithm=MD5', `secret=${SEED}`, 'counter=1']
    .concat('issuer=a b', 'issuer=a#b')
    .map((more) => `otpauth://totp/x?secret=${SEED}&${more}`),
  ...['hotp', 'TOTP', 'totp:1', 'me@totp'].map((host) => `otpauth://${host}/x?secret=${SEED}`),
  'otpauth://totp/x',
])('%s is refused', (address) => {
  expect(parseTotp(address)).toBeNull()
})
