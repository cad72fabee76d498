/*
 * Runs `makeMask` on small synthetic pictures and checks single mask values instead of whole
 * planes, through `values`, which rounds to two decimals. The cases cover drawn shapes, then masks
 * derived from the picture's own pixels, then the order of the steps that follow.
 */
import type { MaskShape } from '@pelmoria/contract'
import { describe, expect, test } from 'vitest'
import { parseColor } from '../color'
import { drawOver, solid } from '../composite'
import type { Raster } from '../raster'
import { type MaskParams, makeMask } from './make-mask'

const plain = (width: number, height: number, color: string): Raster =>
  solid(width, height, parseColor(color) ?? { r: 0, g: 0, b: 0, a: 0 })

/** The mask's values at these positions. */
const values = (picture: Raster, params: MaskParams, ...places: [x: number, y: number][]) => {
  const { width, data } = makeMask(picture, params)
  // A position past the end of the plane gives NaN, which matches no expected number.
  return places.map(([x, y]) => Math.round((data[y * width + x] ?? Number.NaN) * 100) / 100)
}

// Order counts in the list of shapes: the first erasure meets an empty mask and leaves no trace,
// the last one cuts columns 16 to 24.
test.each<[string, MaskShape[], number[]]>([
  ['a box in shares of the picture', [{ type: 'rect', x: 0.5, y: 0, w: 0.5, h: 1 }], [0, 1, 1]],
  [
    'erasing cuts a hole into what was drawn before',
    [
      { type: 'rect', x: 0, y: 0, w: 0.6, h: 1, erase: true },
      { type: 'rect', x: 0, y: 0, w: 1, h: 1 },
      { type: 'ellipse', x: 0.4, y: 0.4, w: 0.2, h: 0.2, erase: true },
    ],
    [1, 0, 1],
  ],
  ['a touch of the brush', [{ type: 'stroke', points: [[0.9, 0.5]], width: 0.5 }], [0, 0, 1]],
  [
    'a polygon',
    [
      {
        type: 'polygon',
        points: [
          [0, 0],
          [0.3, 0],
          [0, 2],
        ],
      },
    ],
    [1, 0, 0],
  ],
])('%s', (_, shapes, selected) => {
  expect(values(plain(40, 20, '#000'), { shapes }, [4, 10], [20, 10], [36, 10])).toEqual(selected)
})

describe('the picture itself selects', () => {
  const photo = plain(40, 40, '#8090a0')
  drawOver(photo, plain(20, 20, '#c03020'), 10, 10)
  drawOver(photo, plain(4, 4, '#8090a0'), 18, 18) // a hole in the subject that does not touch the edge
  // Close enough to the backdrop for the default tolerance of 40, but not for the 5 used below.
  drawOver(photo, plain(10, 8, '#8896a0'), 0, 0)

  test('its plain background, or what stands before it', () => {
    expect(values(photo, { source: 'background' }, [1, 1], [35, 20], [14, 14], [20, 20])).toEqual([
      1, 1, 0, 0,
    ])
    expect(values(photo, { source: 'subject' }, [1, 1], [35, 20], [14, 14], [20, 20])).toEqual([0, 0, 1, 1])
    expect(values(photo, { source: 'background', tolerance: 5 }, [1, 1], [35, 20])).toEqual([0, 1])
  })

  test.each([
    [60, [1, 0.5, 0]],
    [0, [1, 0, 0]],
  ])('a colour within %d', (tolerance, selected) => {
    // At tolerance 60 the ramp is 15 wide: distance 60 gives 0.5, and 68 gives -8 / 15 + 0.5,
    // clamped to 0. At tolerance 0 only an exact match counts.
    const row = plain(3, 1, '#000')
    row.data.set([60, 0, 0], 4)
    row.data.set([68, 0, 0], 8)
    const params: MaskParams = { source: 'color', color: '#000', tolerance }
    expect(values(row, params, [0, 0], [1, 0], [2, 0])).toEqual(selected)
  })

  test('its transparency', () => {
    expect(values(plain(1, 1, '#ffffff80'), { source: 'alpha' }, [0, 0])).toEqual([0.5])
  })
})

test('a mask shrinks or grows first, then softens, then turns round', () => {
  const half: MaskParams = { shapes: [{ type: 'rect', x: 0, y: 0, w: 0.5, h: 1 }] }
  const at = (params: MaskParams, ...columns: number[]) =>
    values(plain(40, 9, '#000'), { ...half, ...params }, ...columns.map((x): [number, number] => [x, 4]))
  // Columns 0 to 19 are selected. Column 22 is 3 away and gets 3 + 1 - 3 = 1; column 23 gets 0.
  expect(at({ grow: 3 }, 19, 22, 23)).toEqual([1, 1, 0])
  expect(at({ grow: -3 }, 16, 17, 19)).toEqual([1, 0, 0])
  // Shrinking leaves the edge beside column 16, so feathering makes that value middling. Inverting
  // first would put the edge near column 23.
  const [inside = 0, edge = 0, outside = 0] = at({ grow: -3, feather: 5, invert: true }, 2, 16, 30)
  expect([inside, outside]).toEqual([0, 1])
  expect(edge).toBeGreaterThan(0.3)
  expect(edge).toBeLessThan(0.7)
})
