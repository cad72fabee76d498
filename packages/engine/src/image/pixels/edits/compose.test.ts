/*
 * Checks how layers are placed and blended on a canvas. Placement is read back from the pixels: a
 * white layer goes onto black, and the bounds of what is no longer black are compared with a box.
 * The other tests look at edge colours after scaling and at exact blended bytes.
 */
import type { LayerPlacement } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { parseColor } from '../color'
import { solid } from '../composite'
import { newPlane } from '../plane'
import type { Raster } from '../raster'
import { stroke } from '../stroke'
import { addLayer, onColor, plainCanvas } from './compose'
import { cutOut } from './cut-out'

const plain = (width: number, height: number, color: string): Raster =>
  solid(width, height, parseColor(color) ?? { r: 0, g: 0, b: 0, a: 0 })

/** The area that a white layer covers on a black canvas of 100 × 50 pixels. */
const covered = (width: number, height: number, placement: LayerPlacement) => {
  const canvas = plain(100, 50, '#000')
  addLayer(canvas, plain(width, height, '#fff'), placement)
  // Keeps the red bytes that are not 0 and turns them into pixel numbers. These ascend, so the
  // first and last give the top and bottom rows.
  const white = [...canvas.data.keys()].filter((i) => i % 4 === 0 && canvas.data[i]).map((i) => i / 4)
  const columns = white.map((i) => i % 100)
  const [first = 0, last = 0] = [white[0], white.at(-1)]
  return [Math.min(...columns), Math.floor(first / 100), Math.max(...columns), Math.floor(last / 100)]
}

// Boxes are left, top, right, bottom, with the last two inclusive. At x 0 the layer's centre lies
// on the canvas edge, so 10 of its 20 columns remain.
test.each<[string, [number, number], LayerPlacement, number[]]>([
  ['a small layer keeps its size', [20, 10], {}, [40, 20, 59, 29]],
  ['a large one fits inside', [400, 400], {}, [25, 0, 74, 49]],
  ['on the left edge half of it shows', [20, 10], { x: 0 }, [0, 20, 9, 29]],
  ['it can grow', [20, 10], { scale: 0.4 }, [30, 15, 69, 34]],
])('%s', (_, [width, height], placement, box) => {
  expect(covered(width, height, placement)).toEqual(box)
})

test('a cut-out that is made smaller has no dark edge', () => {
  const disc = newPlane(90, 90)
  stroke(disc, [[45, 45]], 30)
  const layer = cutOut(plain(90, 90, '#fff'), disc)
  // cutOut keeps hidden colours, which are white here. Blackening them is what lets a careless
  // scaling show up as a dark edge.
  for (let i = 0; i < layer.data.length; i += 4) if (!layer.data[i + 3]) layer.data.fill(0, i, i + 3)
  const canvas = plain(100, 50, '#fff')
  addLayer(canvas, layer, {})
  expect(Math.min(...canvas.data)).toBeGreaterThanOrEqual(254)
})

test('a colour lies under the base; a canvas is transparent without one', () => {
  // Alpha 128 gives red 255 × 128 / 255 = 128 and leaves 127 for the blue below.
  expect([...onColor(plain(1, 1, '#ff000080'), '#0000ff').data]).toEqual([128, 0, 127, 255])
  expect([...plainCanvas({ width: 1, height: 1 }, undefined).data]).toEqual([0, 0, 0, 0])
  expect(() => plainCanvas({ width: 8192, height: 8192 }, '#fff')).toThrow('만들 이미지가 너무 커요')
})
