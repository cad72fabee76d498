/*
 * Checks the one-time codes against the published test values of both RFCs, going through
 * `parseTotp` for the time-based ones, so that decoding the key is covered too.
 */
import { parseTotp, type TotpSpec } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { hotp, totpCode } from './totp-code'

/** The test keys of the RFC in base32: "1234567890" repeated to 20, 32 and 64 bytes. */
const TEN = 'GEZDGNBVGY3TQOJQ'
/**
 * `TEN` stands for 10 bytes. Three of them and 'GEZA' ("12") give 32 bytes; six and 'GEZDGNA'
 * ("1234") give 64.
 */
const KEYS = { SHA1: TEN.repeat(2), SHA256: `${TEN.repeat(3)}GEZA`, SHA512: `${TEN.repeat(6)}GEZDGNA` }

test.each([
  [59, '94287082', '46119246', '90693936'],
  [1111111109, '07081804', '68084774', '25091201'],
  [1111111111, '14050471', '67062674', '99943326'],
  [1234567890, '89005924', '91819424', '93441116'],
  [2000000000, '69279037', '90698825', '38618901'],
  [20000000000, '65353130', '77737706', '47863826'],
])('RFC 6238, appendix B, at %i s', (seconds, ...codes) => {
  const specs = Object.entries(KEYS).map(
    ([algorithm, key]) =>
      parseTotp(`otpauth://totp/x?secret=${key}&algorithm=${algorithm}&digits=8`) as TotpSpec,
  )
  // The extra 999 ms must not reach the next step: 59.999 s / 30 rounds down to 1, not up to 2.
  expect(specs.map((spec) => totpCode(spec, seconds * 1000 + 999))).toEqual(codes)
})

test('RFC 4226, appendix D', () => {
  const key = Buffer.from('12345678901234567890')
  expect([0n, 1n, 9n].map((counter) => hotp(key, counter, 'SHA1', 6))).toEqual(['755224', '287082', '520489'])
})
