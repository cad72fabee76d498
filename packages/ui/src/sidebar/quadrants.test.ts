import { expect, test } from 'vitest'
import { canPlace, QUADRANTS, unsupportedMark } from './quadrants'

test.each([
  [{ starred: true, urgent: false }, ['now', 'quick', 'later'], undefined],
  [{ starred: true }, ['later'], 'urgent'],
  [{ urgent: false }, ['quick'], 'starred'],
  [{}, [], 'starred'],
])('a project with the marks %o can move to %o', (project, targets, unknown) => {
  expect(QUADRANTS.filter((to) => canPlace(project, to)).map(({ id }) => id)).toEqual(targets)
  expect(unsupportedMark([project])).toBe(unknown)
})
