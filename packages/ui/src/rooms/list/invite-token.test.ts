import { expect, test } from 'vitest'
import { createRoomsApi } from '../client/rooms-api'
import { inviteToken } from './invite-token'

test.each([
  [` ${createRoomsApi({} as never).inviteUrl('a/b+c')}\n`, 'a/b+c'],
  ['빵집 방이에요 (https://example.com/?join=abc)로 들어와요', 'abc'],
  ['https://example.com/?room=1', null],
  ['a'.repeat(31), null],
  ['_-'.repeat(16), '_-'.repeat(16)],
  ['a'.repeat(128), 'a'.repeat(128)],
  ['a'.repeat(129), null],
])('%s', (pasted, token) => {
  expect(inviteToken(pasted)).toBe(token)
})
