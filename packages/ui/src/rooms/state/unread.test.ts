/*
 * Covers both ways of finding unread rooms: by the read marks of live rooms, and by the stored map
 * of seen times.
 */
import { expect, test } from 'vitest'
import { readSeen, unreadLive, unreadRooms } from './unread'

test('by the read marks, a room that was never read is not unread', () => {
  const entries = [
    { id: 'new', hasRead: false, readAt: null, lastMessageAt: '2' },
    { id: 'untimed', hasRead: true, readAt: null, lastMessageAt: '2' },
    { id: 'behind', hasRead: true, readAt: '1', lastMessageAt: '2' },
    { id: 'read', hasRead: true, readAt: '2', lastMessageAt: '2' },
    { id: 'empty', hasRead: true, readAt: null, lastMessageAt: null },
  ]
  // `untimed` has a read mark without a time, so its message counts as newer; `empty` has no
  // message that could be unread.
  expect(unreadLive(new Map(entries.map((entry) => [entry.id, entry])))).toEqual({
    unread: new Set(['untimed', 'behind']),
    neverRead: ['new'],
  })
})

test('by the seen map, a new room counts as read and an unread one keeps its entry', () => {
  const rooms = ['new', 'behind'].map((id) => ({ id, name: id, members: 2, lastMessageAt: '2' }))
  expect(unreadRooms(rooms, readSeen('{"behind":"1"}'))).toEqual({
    unread: new Set(['behind']),
    seen: { new: '2', behind: '1' },
  })
  // Nothing stored, broken JSON and a JSON null each give an empty map instead of an error.
  expect([null, '{', 'null'].map(readSeen)).toEqual([{}, {}, {}])
})
