import { expect, test } from 'vitest'
import { itemAt, movedTo } from '../../../testing/slide-records'
import { alignEdits, distributeEdits, fmt, moveEdits, shared } from './edit-builders'

const SLIDE = { w: 1920, h: 1080 }

test('numbers are clamped and written plainly', () => {
  const written = [
    fmt(0.5, 1, 2000),
    fmt(4000, 1, 2000),
    fmt(-0.025),
    fmt(1.23456),
    fmt(-1e-9),
    fmt(Number.NaN),
  ]
  expect(written).toEqual(['1', '2000', '-0.025', '1.235', '0', '0'])
})

test('a value is shared only when all have it', () => {
  expect([[32, 32], [32, 48], []].map((sizes) => shared(sizes, (size) => size))).toEqual([
    32,
    undefined,
    undefined,
  ])
})

test('a move states the whole translate', () => {
  expect(moveEdits([itemAt(1, { tx: 4.5, ty: -2 })], 10, 0)).toEqual([movedTo(1, 15, -2)])
  expect(moveEdits([itemAt(1)], 0, 0)).toEqual([])
})

test('elements align to the slide, or to the box around several', () => {
  const [a, b] = [itemAt(1, { x: 100, w: 200 }), itemAt(2, { x: 500, y: 50, ty: 7 })]
  expect(alignEdits([a], 'center', 'selection', SLIDE)).toEqual([movedTo(1, 760, 0)])
  expect(alignEdits([a, b], 'right', 'selection', SLIDE)).toEqual([movedTo(1, 300, 0)])
  expect(alignEdits([a, b], 'top', 'slide', SLIDE)).toEqual([movedTo(2, 0, -43)])
})

test.each([
  [[400, 0, 150], [movedTo(2, 50, 0)]],
  [[0, 200, 400], []],
  [[0, 150], []],
])('even gaps between elements at %j', (places, edits) => {
  expect(
    distributeEdits(
      places.map((x, at) => itemAt(at, { x })),
      'x',
    ),
  ).toEqual(edits)
})
