/*
 * Checks the layout at phone, low, medium, wide and unmeasured sizes.
 */
import { expect, test } from 'vitest'
import { viewerLayout } from './viewer-layout'

// 700 by 900 is taller than wide, but 700 is not below 640.
test.each([
  [390, 800, { upright: true, folded: false, thumb: 96 }],
  [500, 300, { upright: false, low: true, folded: true }],
  [700, 900, { upright: false, folded: false, thumb: 88 }],
  [1000, 700, { upright: false, folded: false, thumb: 144 }],
  [0, 0, { upright: false, low: false, folded: false }],
])('a viewer of %i by %i', (width, height, layout) => {
  expect(viewerLayout(width, height)).toMatchObject(layout)
})
