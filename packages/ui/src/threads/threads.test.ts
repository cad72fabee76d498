import type { SessionView, ThreadView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { groupThreads, threadViewState } from './thread-groups'
import { shownThreads, splitThreads } from './thread-state'

const thread = (key: string, state: ThreadView['state'], fields: Partial<ThreadView> = {}) =>
  ({ key, state, asking: 0, brief: null, busy: false, ...fields }) as ThreadView

test('threads are listed by what they are at, first those that need the person', () => {
  const brief = { done: '', next: '', needsMe: true, at: 0 }
  const reported = thread('reported', 'done', { busy: true })
  const groups = groupThreads([
    thread('failed', 'failed'),
    thread('gone', 'removed'),
    reported,
    thread('slot', 'slot'),
    thread('answer', 'done', { brief }),
    thread('card', 'working', { asking: 1 }),
  ])
  expect(groups.map(({ group, list }) => [group, ...list.map(({ key }) => key)])).toEqual([
    ['waiting', 'answer', 'card'],
    ['working', 'reported', 'slot'],
    ['failed', 'failed'],
  ])
  expect(threadViewState(reported)).toBe('working')
})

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
  expect([undefined, 'lost', 'c', 'late'].map((current) => keys(shownThreads('c', below, current)))).toEqual([
    'early',
    'early',
    'early late',
    'early late',
  ])
})
