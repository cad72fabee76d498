import type { ProjectView, SessionView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { heldClient } from '../../testing/held-client'
import { followState } from '../client/follow-state'
import { lanes, recentLanes } from './lanes'
import { drifting, radarLayout, radarRadius } from './radar-layout'
import { type MapData, mapData } from './use-map-data'

/** An hour of the day of `NOW`; a negative one lies before that day. */
const at = (hour: number) => new Date(2026, 5, 17, hour).getTime()
const NOW = at(12)

const project = (id: string, missing = false) => ({ id, name: id, missing }) as ProjectView
const session = (key: string, hour: number, more?: Partial<SessionView>) =>
  ({
    key,
    projectId: 'a',
    phase: 'idle',
    updatedAt: at(hour),
    archivedAt: null,
    lastTurnFailed: false,
    ...more,
  }) as SessionView
const lanesOf = (lists: Record<string, SessionView[]>) =>
  lanes(
    Object.keys(lists).map((id) => project(id, id === 'gone')),
    new Map(Object.entries(lists)),
    NOW,
  )
const keys = (sessions: readonly SessionView[] = []) => sessions.map(({ key }) => key)

test.each([
  [13, 44],
  [12, 44],
  [6, 97],
  [0, 150],
  [-12, 200],
  [-24, 250],
  [-100, 250],
])('hour %i lies at the radius %i', (hour, radius) => {
  expect(radarRadius(at(hour), NOW)).toBe(radius)
})

test('the most pressing project comes first, and one without its folder has no lane', () => {
  const all = lanesOf({
    empty: [],
    older: [session('1', 1)],
    newer: [session('2', 2)],
    working: [session('3', -500, { background: 1 })],
    failed: [session('4', 3), session('5', -900, { lastTurnFailed: true })],
    gone: [session('6', 11)],
  })
  expect(all.map((lane) => lane.project.id)).toEqual(['failed', 'working', 'newer', 'older', 'empty'])
})

test.each<[string, number, Partial<SessionView>, boolean]>([
  ['of yesterday', -24, {}, true],
  ['of the day before', -25, {}, false],
  ['at work since days', -72, { phase: 'running' }, true],
  ['archived', 1, { archivedAt: at(2) }, false],
  ['touched after archiving', 3, { archivedAt: at(2) }, true],
  ['archived, but asking', 1, { archivedAt: at(2), asking: 1 }, true],
  ['handed over', 1, { handoff: { state: 'done', to: 'next' } }, false],
  ['handed over, but asking', 1, { handoff: { state: 'done', to: 'next' }, asking: 1 }, true],
  ['handed over to an archived one', 1, { handoff: { state: 'done', to: 'aside' } }, true],
])('whether the radar draws a conversation %s', (_name, hour, fields, drawn) => {
  const a = [session('it', hour, fields), session('next', 5), session('aside', 5, { archivedAt: at(6) })]
  expect(keys(recentLanes(lanesOf({ a }), NOW)[0]?.sessions).includes('it')).toBe(drawn)
})

test('one project has its name at the bottom; two have theirs at the sides', () => {
  const labels = (lists: Record<string, SessionView[]>) =>
    radarLayout(lanesOf(lists), NOW).slices.map(({ label: { x, y, anchor } }) => [
      Math.round(x),
      Math.round(y),
      anchor,
    ])
  expect(labels({ a: [] })).toEqual([[0, 274, 'middle']])
  expect(labels({ a: [], b: [] })).toEqual([
    [280, 4, 'end'],
    [-280, 4, 'start'],
  ])
})

test('a slice draws its six most pressing conversations, and the others can still drift', () => {
  const resting = [8, 9, 10, 11, 12, 13].map((days) => session(`${days}`, 12 - 24 * days))
  const a = [...resting, session('new', 1), session('asks', -900, { asking: 1 })]
  const { slices, points } = radarLayout(lanesOf({ a }), NOW)
  expect(slices[0]?.hidden).toBe(2)
  expect(points.filter(({ shown }) => !shown).map(({ s }) => s.key)).toEqual(['12', '13'])
  expect(points.filter(({ labeled }) => labeled).map(({ s }) => s.key)).toEqual(['asks', 'new'])
  expect(drifting(points).map(({ s }) => s.key)).toEqual(['8', '9', '10', '11', '12'])
})

test('labels on one side keep their distance: the upper stays, the lower moves down', () => {
  const a = ['1', '2', '3'].map((key) => session(key, 12, { asking: 1 }))
  const { points } = radarLayout(lanesOf({ a, b: [], c: [], d: [] }), NOW)
  const top = points[0]?.y ?? 0
  expect(points.map(({ label }) => label.y)).toEqual([top, top + 30, top + 30 + 30])

  const resting = ['1', '2', '3'].map((key) => session(key, 12))
  const picked = radarLayout(lanesOf({ a: resting, b: [], c: [], d: [] }), NOW, 1, '2').points
  expect(picked.map(({ labeled }) => labeled)).toEqual([true, true, false])
  expect(picked[1]?.label.y).toBe(top + 30)
})

test('changes during a load are kept, and a failed list stays as it was', async () => {
  const { client, tell, answer } = heldClient()
  let data: MapData | undefined
  const before = {
    projects: [project('a')],
    sessions: new Map([['a', [session('before', 1)]]]),
    loaded: true,
  }
  followState(client, mapData(before), (next) => {
    data = next
  })
  const projects = { projects: [project('a'), project('gone', true)] }
  await answer(0, projects)
  tell({ type: 'session.changed', session: session('new', 1) })
  tell({ type: 'session.removed', key: 'removed' })
  expect([data?.loaded, keys(data?.sessions.get('a'))]).toEqual([true, ['new', 'before']])
  await answer(1, { sessions: [session('kept', 1), session('removed', 1)] })
  expect([data?.loaded, keys(data?.sessions.get('a'))]).toEqual([true, ['new', 'kept']])

  tell({ type: 'project.changed' })
  await answer(2, projects)
  await answer(3, new Error('끊겼어요'))
  expect(keys(data?.sessions.get('a'))).toEqual(['new', 'kept'])
})
