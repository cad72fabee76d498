import { expect, test } from 'vitest'
import { elementAt, pointOn } from './picture-geometry'

const BOX = { left: 100, top: 50, width: 400, height: 100 }

test.each([
  [200, 50, { fx: 0, fy: 0 }],
  [400, 125, { fx: 1, fy: 0.75 }],
  [199, 100, null],
  [401, 100, null],
])('the point %i, %i of a picture between two bars', (x, y, point) => {
  expect(pointOn(BOX, { width: 800, height: 400 }, x, y)).toEqual(point)
  expect(pointOn(BOX, { width: 0, height: 0 }, x, y)).toBeNull()
})

test.each([
  [10, 'later'],
  [30, 'outer'],
  [100, undefined],
])('the element at %i is the smallest, and of equal ones the later', (at, name) => {
  const square = (name: string, x: number, width: number) => ({
    role: 'group',
    name,
    path: '',
    bounds: { x, y: x, width, height: width },
  })
  const elements = [square('earlier', 10, 20), square('later', 10, 20), square('outer', 0, 100)]
  expect(elementAt(elements, at, at)?.name).toBe(name)
})
