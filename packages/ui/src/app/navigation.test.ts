import { expect, test } from 'vitest'
import type { Route } from '../routes/route'
import { type Move, type Navigation, navigate } from './navigation'

const APPS: Route = { kind: 'apps' }
const HOME: Route = { kind: 'home' }

test.each<[string, boolean, Move, Partial<Navigation>]>([
  ['another route closes the sheet', true, { route: HOME }, { route: HOME, sheet: false, before: 'apps' }],
  ['so does the route on screen', true, { route: APPS }, { sheet: false }],
  ['an update that keeps the route leaves it open', true, { route: (now) => now }, { sheet: true }],
  ['the history opens it over the same route', false, { route: APPS, sheet: true }, { sheet: true }],
  [
    'but not over another',
    false,
    { route: HOME, sheet: true },
    { route: HOME, sheet: false, before: 'apps' },
  ],
])('%s', (_name, sheet, move, expected) => {
  const now: Navigation = { route: APPS, sheet, before: 'home' }
  expect(navigate(now, move)).toEqual({ ...now, ...expected })
})
