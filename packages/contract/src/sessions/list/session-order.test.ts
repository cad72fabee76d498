/*
 * Checks how a project's list is sorted and cut. No threads or earlier conversations are passed,
 * so a session's own fields alone decide its rank.
 */
import { expect, test } from 'vitest'
import type { SessionView } from '../conversation'
import { sessionOrder, shownSessions } from './session-order'

const session = (key: string, updatedAt: number, fields: Partial<SessionView> = {}) =>
  ({ key, updatedAt, phase: 'idle', lastTurnFailed: false, ...fields }) as SessionView

const keys = (sessions: SessionView[]) => sessions.map(({ key }) => key).join(' ')

test('what waits for the person comes first, then what works, then the rest, the latest first', () => {
  // `asking` also runs, yet waiting outranks working. `new` has the latest time, 9, but follows
  // `running` with 3, since time only decides within a rank.
  const list = [
    session('old', 1),
    session('new', 9),
    session('failed', 2, { lastTurnFailed: true }),
    session('running', 3, { phase: 'running' }),
    session('background', 4, { background: 1 }),
    session('asking', 5, { phase: 'running', asking: 1 }),
  ]
  expect(keys(sessionOrder(list))).toBe('asking failed background running new old')
})

test('behind the first five only what rests is hidden, and never the one on screen', () => {
  const idle = [8, 7, 6, 5, 4, 3, 2].map((time) => session(`idle${time}`, time))
  // The oldest time, yet its rank puts it first, which leaves four of the five places to idle
  // ones.
  const list = [...idle, session('busy', 1, { phase: 'starting' })]
  expect(keys(shownSessions(list))).toBe('busy idle8 idle7 idle6 idle5')
  expect(keys(shownSessions(list, 'idle2'))).toBe('busy idle8 idle7 idle6 idle5 idle2')
  // Failed ones count as waiting, so the sixth stays despite the limit.
  const failed = [1, 2, 3, 4, 5, 6].map((time) => session(`f${time}`, time, { lastTurnFailed: true }))
  expect(shownSessions(failed)).toHaveLength(6)
})
