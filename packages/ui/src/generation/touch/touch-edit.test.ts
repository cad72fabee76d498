/*
 * Checks the limits and rounding that the edit functions apply before values are stored in a
 * node's parameters, and that odd stored values count as absent. The placement test also runs the
 * result through placeLayer to see the pixels.
 */
import { placeLayer } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { addShape, boxOf, layerPlace, type MaskShape, setLayer, setTextPlace } from './touch-edit'

test.each([
  [{ x: 2.5 }, { x: 2 }],
  [{ scale: 0.001 }, { scale: 0.01 }],
  [{ opacity: 0.123456 }, { opacity: 0.1235 }],
  [
    { y: -3, scale: 9, opacity: 2 },
    { y: -1, scale: 4, opacity: 1 },
  ],
])('a layer placed at %j is stored as %j, beside what it had', (patch, stored) => {
  // `layer2` holds an array instead of a place, so the result has the patched values alone. The
  // last check makes sure that the input object is not changed.
  const params = { background: '#fff', layer1: { x: 0.1 }, layer2: [1] }
  expect(setLayer(params, 'layer1', patch)).toEqual({ ...params, layer1: { x: 0.1, ...stored } })
  expect(setLayer(params, 'layer2', patch).layer2).toEqual(stored)
  expect(params.layer1).toEqual({ x: 0.1 })
})

test('a layer without a place keeps its size in the middle, or fits inside the canvas', () => {
  const canvas = { width: 1000, height: 1000 }
  const placed = (width: number, height: number, place: unknown) =>
    placeLayer(canvas, { width, height }, layerPlace({ layer1: place }, 'layer1'))
  // The picture is halved to fit the width of 1000, which leaves (1000 - 500) / 2 = 250 above it.
  // The smaller one below keeps its size.
  expect(placed(2000, 1000, undefined)).toEqual({ x: 0, y: 250, width: 1000, height: 500 })
  expect(placed(100, 100, ['no place'])).toEqual({ x: 450, y: 450, width: 100, height: 100 })
  expect(placed(2000, 1000, { scale: 0.5 })).toMatchObject({ width: 500 })
})

test('a text and a drawn box stay in reach, and a text in size', () => {
  // The pointer is clamped to (-1, 2) first, so both sides are 1.5 long.
  expect(boxOf([0.5, 0.5], [-1.7, 9])).toEqual({ x: -1, y: 0.5, w: 1.5, h: 1.5 })
  expect(setTextPlace({ text: 'a' }, { x: 3, size: 0.00001 })).toEqual({ text: 'a', x: 2, size: 0.005 })
})

test('a mask keeps a limited number of shapes and points, and no box of a mere press', () => {
  const rect = (w: number): MaskShape => ({ type: 'rect', x: 0.123456, y: 0, w, h: 0.5 })
  const params = { source: 'shapes' }
  // A box below the minimum of 0.002 returns the very same object. One of exactly 0.002 is kept.
  expect(addShape(params, rect(0.001))).toBe(params)
  expect(addShape({ shapes: 'none' }, rect(0.002)).shapes).toEqual([{ ...rect(0.002), x: 0.1235 }])

  const points = Array.from({ length: 5000 }, () => [5, 0.5] as const)
  const drawn = addShape({}, { type: 'stroke', points, width: 7, erase: false }).shapes as MaskShape[]
  expect(drawn).toEqual([{ type: 'stroke', points: points.slice(0, 4000).map(() => [2, 0.5]), width: 1 }])

  // The widths run from 1 to 300. Adding one more shape drops the oldest, so the first is now 2.
  const full = { shapes: Array.from({ length: 300 }, (_, n) => rect(1 + n)) }
  const shapes = addShape(full, rect(0.5)).shapes as MaskShape[]
  expect([shapes.length, shapes[0], shapes.at(-1)]).toMatchObject([300, { w: 2 }, { w: 0.5 }])
})
