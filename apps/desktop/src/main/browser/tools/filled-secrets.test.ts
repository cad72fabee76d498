/*
 * Checks which texts count as holding a filled password or code, that conversations are kept
 * apart, and when a code expires.
 */
import { expect, test } from 'vitest'
import { FilledSecrets } from './filled-secrets'

// `01234567` contains the code, but the digits around it make it part of a longer number. A
// username is not kept as a secret.
test.each([
  ['비밀번호는 a b!~& 예요', true],
  ['?p=a%20b!~%26', true],
  ['?p=a+b!~%26', true],
  ['?p=a+b%21%7E%26', true],
  ['코드 123456.', true],
  ['주문 01234567', false],
  ['minji', false],
])('%s holds a filled secret: %s', (text, expected) => {
  const filled = new FilledSecrets()
  filled.add('a', 'username', 'minji')
  filled.add('a', 'password', 'a b!~&')
  filled.add('a', 'totp', '123456')
  expect([filled.holdsFilledSecret('a', text), filled.holdsFilledSecret('b', text)]).toEqual([
    expected,
    false,
  ])
})

test('a code is forgotten after 15 minutes', () => {
  let now = 0
  const filled = new FilledSecrets(() => now)
  filled.add('a', 'totp', '123456')
  // The code was filled at 0 and counts while `until`, 900000, is greater than the present time.
  now = 899_999
  expect(filled.holdsFilledSecret('a', '123456')).toBe(true)
  now++
  expect(filled.holdsFilledSecret('a', '123456')).toBe(false)
})
