/*
 * Checks which sessions go below a coordinator, then which of those are shown for a given open
 * conversation.
 */
import { expect, test } from 'vitest'
import type { SessionView } from '../conversation'
import { shownThreads, splitThreads } from './thread-lists'

const session = (key: string, of?: string, fields: Partial<SessionView> = {}) =>
  ({
    key,
    phase: 'idle',
    updatedAt: 0,
    ...(of && { threadOf: { key: of, title: '', state: 'done' } }),
    ...fields,
  }) as SessionView
const keys = (sessions: readonly SessionView[] = []) => sessions.map(({ key }) => key).join(' ')

test('threads stand below their coordinator, and those that rest only while it is on screen', () => {
  // `lost` names a coordinator that is not in the list and `own` names itself, so both stay at the
  // top. `early` starts at 1, before `late` at 2, and moves ahead of it.
  const list = [
    session('late', 'c', { startedAt: 2 }),
    session('lost', 'gone'),
    session('own', 'own'),
    session('early', 'c', { startedAt: 1, phase: 'running' }),
    session('c'),
  ]
  const { top, threads } = splitThreads(list)
  const below = threads.get('c') ?? []
  expect([keys(top), keys(below)]).toEqual(['lost own c', 'early late'])
  // `late` is done and idle, so it shows only when `c` or one of its threads is open.
  expect([undefined, 'lost', 'c', 'late'].map((current) => keys(shownThreads('c', below, current)))).toEqual([
    'early',
    'early',
    'early late',
    'early late',
  ])
})
