/*
 * Checks how version strings are ordered, and which reports of a second start are accepted as a
 * newer build.
 */
import { expect, test } from 'vitest'
import { compareVersions, newerNewcomer } from './versions'

// Suffixes do not count, and a piece that is not a number counts as 0, so "x.1" equals "0.1".
test.for([
  ['2', '1.9.9', 1],
  ['1.10.0', '1.9.9', 1],
  ['1.2', 'v1.2.0', 0],
  ['1.2.3+5', '1.2.3-beta.4', 0],
  ['x.1', '0.1', 0],
  ['1.2.3', '1.2.4', -1],
] as const)('%s against %s is %i', ([a, b, result]) => {
  expect(compareVersions(a, b)).toBe(result)
})

test('only a newer build that says where it lies takes over', () => {
  const newer = { version: '1.1.0', exe: '/new' }
  expect(newerNewcomer('1.0.0', newer)).toEqual(newer)
  for (const data of [
    null,
    'text',
    { ...newer, version: '1.0.0' },
    { ...newer, exe: '' },
    { version: '9.0.0' },
  ]) {
    expect(newerNewcomer('1.0.0', data)).toBeNull()
  }
})
