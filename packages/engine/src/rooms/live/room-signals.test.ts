/*
 * Checks which signals follow from comparing two states of a person's rooms.
 */
import { expect, test } from 'vitest'
import { type RoomMarks, roomSignals } from './room-signals'

const rooms = (marks: Record<string, Partial<RoomMarks>>) =>
  new Map(Object.entries(marks).map(([id, one]) => [id, { sig: {}, lastMessageAt: null, ...one }]))

test('grown counters and a new last message are signalled, and a changed list once', () => {
  const before = rooms({ a: { sig: { members: 2, documents: 1 } }, gone: {} })
  const now = rooms({
    a: { sig: { members: 2, documents: '9', approvals: 1, ai: 1 }, lastMessageAt: 'later' },
    joined: { sig: { members: 5, ai: 3 } },
  })
  // The text '9' is no grown counter, so documents stay silent. The joined room gives no signals
  // for its own counters, and one room gone plus one joined make a single signal.
  expect(roomSignals(before, now)).toEqual({
    signals: [
      { roomId: 'a', what: 'approvals' },
      { roomId: 'a', what: 'messages' },
      { roomId: null, what: 'rooms' },
    ],
    ai: ['a'],
  })
  expect(roomSignals(now, now)).toEqual({ signals: [], ai: [] })
})
