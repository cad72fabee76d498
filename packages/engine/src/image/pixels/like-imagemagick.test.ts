/*
 * Compares resizing, gamma, compositing, blurring and shape drawing with ImageMagick's result for
 * the same input, so no expected pictures are stored. Each case limits the largest difference, the
 * mean difference or both. Where transparency can occur, both sides are flattened onto white
 * first, because colours under fully transparent pixels cannot be seen and may differ.
 */
import { expect } from 'vitest'
import { difference, magickRaster, testPicture } from '../../../testing/pictures'
import { testWith } from '../../../testing/test-with'
import { adjustRaster } from './adjust'
import { blur } from './blur'
import { drawOver } from './composite'
import { ellipse, fillContours } from './fill-contours'
import { lanczosResize } from './lanczos-resize'
import { newPlane, planeToRaster, rasterToPlane } from './plane'
import type { Plane, Raster } from './raster'
import { resize } from './resize'
import { stroke } from './stroke'

const test = testWith('identify')
const picture = testPicture(90, 60)
const glass = testPicture(90, 60, false)
const onWhite = ['-background', 'white', '-flatten']

// Each row holds a name, the input, our function and the matching ImageMagick arguments. The
// Lanczos sizes enlarge, shrink, and do both at once (90×60 to 20×100). The "!" makes ImageMagick
// ignore the aspect ratio.
test.each<[string, Raster, (raster: Raster) => Raster, string[]]>([
  [
    'a third by halves',
    testPicture(180, 120),
    (it) => resize(it, 45, 30),
    ['-scale', '50%', '-scale', '50%'],
  ],
  ['bilinear growth', picture, (it) => resize(it, 200, 140), ['-filter', 'Triangle', '-resize', '200x140!']],
  ...[picture, glass].flatMap((it) =>
    [
      [200, 140],
      [50, 40],
      [20, 100],
    ].map(([width = 0, height = 0]): [string, Raster, (raster: Raster) => Raster, string[]] => [
      `Lanczos to ${width}×${height}`,
      it,
      (raster) => lanczosResize(raster, width, height),
      ['-filter', 'Lanczos', '-resize', `${width}x${height}!`],
    ]),
  ),
  ['gamma', picture, (it) => adjustRaster(it, { gamma: 2 }), ['-gamma', '2']],
])('%s', (_name, input, ours, theirs) => {
  const result = ours(input)
  const shown = magickRaster(result, onWhite)
  const { most, mean } = difference(shown, magickRaster(input, [...theirs, ...onWhite], result))
  // One level of difference allows for rounding. The mean keeps a result that is off by one
  // everywhere from passing.
  expect(most).toBeLessThanOrEqual(1)
  expect(mean).toBeLessThan(0.2)
})

test('a picture with transparency is laid over another one', () => {
  // `drawOver` writes into its target, and `glass` is still needed unchanged as ImageMagick's
  // input.
  const result = { ...glass, data: glass.data.slice() }
  // The offset pushes the layer past the top and right borders, so clipping is compared too.
  drawOver(result, magickRaster(glass, ['-rotate', '180']), 10, -5)
  const layer = ['(', '-clone', '0', '-rotate', '180', ')', '-geometry', '+10-5', '-composite']
  const { most } = difference(magickRaster(result, onWhite), magickRaster(glass, [...layer, ...onWhite]))
  expect(most).toBeLessThanOrEqual(1)
})

test('a blur looks like a Gaussian one', () => {
  const grey = magickRaster(picture, ['-colorspace', 'gray'])
  const box = 6
  // This is the spread of three successive averages over 13 pixels: each has a variance of (169 -
  // 1) / 12 = 14, together 42, so sigma is about 6.48.
  const sigma = Math.sqrt(((2 * box + 1) ** 2 - 1) / 4)
  const blurred = planeToRaster(blur(rasterToPlane(grey), box * 1.7))
  const gaussian = magickRaster(grey, ['-virtual-pixel', 'edge', '-blur', `0x${sigma}`])
  expect(difference(blurred, gaussian).mean).toBeLessThan(1)
})

/** ImageMagick draws 16 times as large without antialiasing and scales down, which gives nearly exact coverage. */
const drawn = (what: string) => [
  ...['-size', '1440x960', '-delete', '0', 'xc:black', '+antialias', '-fill', 'white'],
  ...['-draw', `scale 16,16 ${what}`, '-scale', '90x60!'],
]

// The first entry is both the test's name and the ImageMagick drawing command. ImageMagick takes
// an ellipse by centre and radii, ours by its box: 10 + 60 / 2 = 40. Likewise, stroke width 12
// corresponds to radius 6.
test.each<[string, (plane: Plane) => void]>([
  ['ellipse 40,25 30,20 0,360', (plane) => fillContours(plane, [ellipse(10, 5, 60, 40)])],
  [
    'polygon 10.5,3.25 80.2,50 5,40.7',
    (plane) =>
      fillContours(plane, [
        [
          [10.5, 3.25],
          [80.2, 50],
          [5, 40.7],
        ],
      ]),
  ],
  [
    'stroke-linecap round stroke-width 12 stroke white line 20,20 60,40',
    (plane) =>
      stroke(
        plane,
        [
          [20, 20],
          [60, 40],
        ],
        6,
      ),
  ],
])('%s', (theirs, draw) => {
  const plane = newPlane(90, 60)
  draw(plane)
  // `picture` is only a formal input here: the arguments from `drawn` delete it and start from a
  // black canvas.
  const { most, mean } = difference(planeToRaster(plane), magickRaster(picture, drawn(theirs)))
  // One of five sample lines contributes 51 to a pixel's value.
  expect(most).toBeLessThan(51)
  expect(mean).toBeLessThan(0.5)
})
