import type { ProjectView, SessionView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { type Conversations, withAnswer, withoutSession, withSession } from './conversations'
import { projectOrder } from './project-order'

const session = (key: string, updatedAt: number, projectId = 'p') =>
  ({ key, updatedAt, projectId }) as SessionView
const project = (id: string, lastActiveAt: number | null = null) => ({ id, lastActiveAt }) as ProjectView
const none: Conversations = new Map()

test('a list that comes late does not undo what events have told meanwhile', () => {
  const [stale, gone, other] = [session('changed', 1), session('removed', 1), session('other', 1)]
  const before = withSession(withSession(none, stale), gone)
  const told = withoutSession(withSession(before, session('changed', 2)), 'removed')
  const after = withAnswer(told, 'p', [stale, gone, other], (key) => key !== 'other')
  expect(after.get('p')).toEqual([session('changed', 2), other])
})

test('projects stand by their latest activity, those without any last and as they were made', () => {
  const projects = [project('empty1'), project('old', 5), project('empty2'), project('quiet', 1)]
  const order = (known: Conversations) =>
    projectOrder(projects, known)
      .map(({ id }) => id)
      .join(' ')
  expect(order(none)).toBe('old quiet empty1 empty2')
  // An event lifts a project whose list was never loaded.
  expect(order(withSession(none, session('s', 9, 'quiet')))).toBe('quiet old empty1 empty2')
})
