/*
 * Checks that `secretRequestOf` returns a valid request unchanged and null for a broken one.
 */
import { expect, test } from 'vitest'
import { secretRequestOf } from './secret-request'

const REQUEST = { name: 'kakao-rest', kind: 'token', fields: ['KAKAO_KEY', 'PATH_X'], note: '지도에 써요' }

test('a request that follows the rules is read as it is', () => {
  expect(secretRequestOf(REQUEST)).toEqual(REQUEST)
})

// Each row spoils one property of the valid request. The last adds an unknown key, which refuses
// the whole request instead of being ignored.
test.each([
  { kind: 'login' },
  { name: 'Kakao' },
  { name: '-kakao' },
  { fields: [] },
  { fields: ['A', 'A'] },
  { fields: ['PATH'] },
  { fields: ['GIT_SSH'] },
  { fields: ['key'] },
  { fields: Array.from({ length: 9 }, (_, index) => `A${index}`) },
  { note: '' },
  { note: 'a\nb' },
  { note: 'a'.repeat(201) },
  { value: 'x' },
])('a request with %o is none', (wrong) => {
  expect(secretRequestOf({ ...REQUEST, ...wrong })).toBeNull()
})
