/*
 * Checks how `groupThreads` sorts threads into groups and what state `threadViewState` reports for
 * a busy one.
 */
import type { ThreadView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { groupThreads, threadViewState } from './thread-groups'

/**
 * Fills in just the fields that grouping reads; the cast hides that others, such as `title`, are
 * absent.
 */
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
  // `gone` is left out as removed. No `done` group remains, because `answer` needs the person and
  // `reported` is still busy. Within a group the input order stays.
  expect(groups.map(({ group, list }) => [group, ...list.map(({ key }) => key)])).toEqual([
    ['waiting', 'answer', 'card'],
    ['working', 'reported', 'slot'],
    ['failed', 'failed'],
  ])
  expect(threadViewState(reported)).toBe('working')
})
