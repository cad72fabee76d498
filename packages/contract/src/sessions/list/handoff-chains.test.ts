/*
 * Builds small conversation lists and compares their keys, joined in order, to check how handoffs
 * group conversations and how activity below a conversation affects its place.
 */
import { expect, test } from 'vitest'
import type { SessionView } from '../conversation'
import { splitHandoffs } from './handoff-chains'
import { sessionOrder, shownSessions } from './session-order'

const session = (key: string, to?: string, fields: Partial<SessionView> = {}) =>
  ({
    key,
    updatedAt: 0,
    phase: 'idle',
    lastTurnFailed: false,
    ...(to && { handoff: { state: 'done', to } }),
    ...fields,
  }) as SessionView
const keys = (sessions: readonly SessionView[] = []) => sessions.map(({ key }) => key).join(' ')

test('a conversation stands above those that it carries on, the nearest first', () => {
  const list = [session('oldest', 'middle'), session('other'), session('newest'), session('middle', 'newest')]
  const { top, earlier } = splitHandoffs(list)
  // The chain from "middle" has two conversations and the one from "oldest" three; sorting by that
  // length puts the nearest first.
  expect([keys(top), keys(earlier.get('newest')), earlier.size]).toEqual(['other newest', 'middle oldest', 1])
})

test('a handoff that leads in a circle, to itself or out of the list puts nothing below another', () => {
  // The chain from "c" ends at "b", whose next is "a" again, so "c" stays at the top although it
  // is outside the circle.
  const list = [
    session('a', 'b'),
    session('b', 'a'),
    session('c', 'a'),
    session('d', 'd'),
    session('e', 'gone'),
  ]
  const { top, earlier } = splitHandoffs(list)
  expect([keys(top), earlier.size]).toEqual(['a b c d e', 0])
})

test('what happens below a conversation lifts it and keeps it in sight', () => {
  const list = ['1', '2', '3', '4', '5', '6'].map((key) => session(key, undefined, { updatedAt: 9 }))
  // Its updatedAt stays 0 against the others' 9, so recency cannot explain its first place.
  const head = session('head')
  const asking = new Map([['head', [session('asks', 'head', { asking: 1 })]]])
  expect(keys(sessionOrder([...list, head], undefined, asking))).toBe('head 1 2 3 4 5 6')
  const threadOf = { key: 'head', title: '', state: 'slot' as const }
  const working = new Map([['head', [session('works', undefined, { threadOf })]]])
  expect(keys(shownSessions([...list, head], undefined, working))).toBe('head 1 2 3 4')
})
