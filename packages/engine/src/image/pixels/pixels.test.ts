/*
 * Checks the pixel functions on tiny pictures and planes whose results can be worked out by hand,
 * without an outside program. The groups cover sizes, masks and colours. Several cases use `toBe`
 * to require the very same object when there is nothing to do, so callers may get their input back
 * instead of a copy.
 */
import { describe, expect, test } from 'vitest'
import { testPicture } from '../../../testing/pictures'
import { adjustRaster, sharpen } from './adjust'
import { blur } from './blur'
import { checkCanvas } from './check-canvas'
import { parseColor } from './color'
import { blendPixel, drawOver, mix, paint, solid } from './composite'
import { type Contour, fillContours } from './fill-contours'
import { distanceTo, grow } from './grow'
import { lanczosResize } from './lanczos-resize'
import { newPlane, planeTo } from './plane'
import { crop, fit, halve, resize } from './resize'
import { stroke } from './stroke'

/**
 * Runs clockwise on screen, as y points down. Reversing the points turns the winding round, which
 * the hole test relies on.
 */
const square = (from: number, to: number): Contour => [
  [from, from],
  [to, from],
  [to, to],
  [from, to],
]

describe('sizes', () => {
  test('a reduction by a power of two is made of exact halves, and a picture of the right size is returned itself', () => {
    const photo = testPicture(40, 30)
    // Halving rounds down, so 30 becomes 15 and then 7, which is why 10×7 counts as two exact
    // halves.
    expect(resize(photo, 10, 7)).toEqual(halve(halve(photo)))
    expect(resize(photo, 40, 30)).toBe(photo)
    expect(halve(testPicture(5, 3))).toMatchObject({ width: 2, height: 1 })
  })

  // The last size has sides that are acceptable in themselves but slightly more than 50 million
  // pixels in total.
  test.each([
    [0, 10],
    [10, Number.NaN],
    [10_000, 5001],
  ])('%d × %d is refused', (width, height) => {
    expect(() => resize(testPicture(2, 2), width, height)).toThrow('크기가 맞지 않아요')
    expect(() => checkCanvas(width, height)).toThrow(`만들 이미지가 너무 커요 (${width}×${height})`)
  })

  test('a crop lies inside the picture', () => {
    const picture = testPicture(100, 50)
    // The crop covers the last two pixels of the last row, which are the final 8 bytes.
    expect(crop(picture, 98, 49, 2, 1).data).toEqual(picture.data.subarray(-8))
    for (const [x = 0, y = 0, width = 0, height = 0] of [
      [0, 0, 101, 50],
      [-1, 0, 5, 5],
      [0, 0, 0, 5],
    ])
      expect(() => crop(picture, x, y, width, height)).toThrow('자르는 영역이 이미지(100×50) 밖이에요')
  })

  test('fitting never enlarges', () => {
    // The height would be 10 × 384 / 5000 = 0.77, but a side must not vanish, so it becomes 1.
    expect(fit({ width: 5000, height: 10 }, 384)).toEqual({ width: 384, height: 1 })
    expect(fit({ width: 20, height: 10 }, 384)).toEqual({ width: 20, height: 10 })
  })

  test('Lanczos to the same size changes only what nobody sees', () => {
    const picture = testPicture(20, 10, false)
    const same = lanczosResize(picture, 20, 10)
    picture.data.forEach((value, i) => {
      // `i | 3` is the index of the alpha byte of the same pixel. Where alpha is 0, the resize
      // skips the pixel and its colour stays 0.
      expect(same.data[i]).toBe(picture.data[i | 3] === 0 ? 0 : value)
    })
  })

  // One size shrinks and the other enlarges.
  test.each([13, 70])('the edge of a cut-out keeps its colour when it is brought to %d pixels', (side) => {
    const grey = solid(30, 30, { r: 200, g: 200, b: 200, a: 255 })
    const clear = solid(30, 30, { r: 0, g: 0, b: 0, a: 0 })
    const disc = newPlane(30, 30)
    stroke(disc, [[15, 15]], 10)
    // Rounding removes the soft rim, so each pixel is either fully grey or fully clear before the
    // resize.
    for (let i = 0; i < disc.data.length; i++) disc.data[i] = Math.round(disc.data[i] ?? 0)
    const { data } = lanczosResize(mix(clear, grey, disc), side, side)
    // The clear pixels are black. Without weighting by alpha they would darken the rim below 200.
    for (let i = 0; i < data.length; i += 4) if (data[i + 3]) expect(data[i]).toBe(200)
  })
})

describe('masks', () => {
  test('coverage is exact across a row', () => {
    const plane = newPlane(30, 1)
    fillContours(plane, [
      [
        [10.5, 0],
        [20.5, 0],
        [20.5, 1],
        [10.5, 1],
      ],
    ])
    // The shape starts at 10.5, so pixel 10 is half covered on all five sample lines: 5 × 0.5 / 5
    // = 0.5.
    expect([9, 10, 11, 19, 20, 21].map((x) => plane.data[x])).toEqual([0, 0.5, 1, 1, 0.5, 0])
  })

  test('overlaps count once, the opposite direction leaves a hole, erasing takes away', () => {
    const plane = newPlane(12, 12)
    const at = (x: number) => plane.data[x * 12 + x]
    fillContours(plane, [square(0, 6), square(3, 9)])
    // Position 4 lies in both squares. Its winding number is 2, which fills it just as 1 does.
    expect([at(1), at(4), at(8), at(10)]).toEqual([1, 1, 1, 0])
    plane.data.fill(0)
    // The reversed inner square brings the winding number back to 1 - 1 = 0, so nothing is filled
    // there.
    fillContours(plane, [square(0, 9), [...square(3, 6)].reverse()])
    expect([at(1), at(4), at(8)]).toEqual([1, 0, 1])
    plane.data.fill(1)
    fillContours(plane, [square(3, 6)], true)
    expect([at(2), at(4), at(7)]).toEqual([1, 0, 1])
  })

  test('a touch of the brush makes a disc with a soft rim', () => {
    const plane = newPlane(20, 20)
    stroke(plane, [[10.5, 10.5]], 5)
    // The rim lies at 10.5 + 5 = 15.5, in the middle of pixel 15.
    expect([10, 14, 15, 16].map((x) => plane.data[10 * 20 + x])).toEqual([1, 1, 0.5, 0])
  })

  test('a small blur is none, a flat mask stays flat', () => {
    const plane = newPlane(9, 9, 0.5)
    expect(blur(plane, 0.8)).toBe(plane)
    // This includes the border pixels, so the blur must not mix in zeros from outside the plane.
    for (const value of blur(plane, 5).data) expect(value).toBeCloseTo(0.5, 6)
  })

  test('growing reaches the pixels within the radius, and half of the next ones', () => {
    const plane = newPlane(11, 11)
    plane.data[5 * 11 + 5] = 1
    const { data } = grow(plane, 3)
    const away = (x: number, y: number) => data[(5 + y) * 11 + 5 + x]
    expect([away(3, 0), away(0, -3), away(2, 2), away(4, 0)]).toEqual([1, 1, 1, 0])
    // The distance is √13, about 3.61, which leaves 3 + 1 - 3.61 = 0.39.
    expect(away(3, 2)).toBeCloseTo(4 - Math.sqrt(13), 5)
  })

  test('distances are exact', () => {
    const plane = newPlane(23, 17)
    const selected = [
      [3, 2],
      [20, 16],
      [11, 9],
      [0, 12],
    ] as const
    // 0.5 is the lowest value that counts as selected.
    for (const [x, y] of selected) plane.data[y * 23 + x] = 0.5
    distanceTo(plane).forEach((distance, i) => {
      // Searches all selected points directly, as an independent check of the parabola method.
      const nearest = Math.min(...selected.map(([x, y]) => Math.hypot((i % 23) - x, Math.floor(i / 23) - y)))
      expect(distance).toBeCloseTo(nearest, 4)
    })
    // With nothing selected, the distance is a huge finite number, about 10^10, and not infinity.
    expect(distanceTo(newPlane(3, 2))[4]).toBeGreaterThan(1e9)
  })

  test('a mask follows its picture to another size', () => {
    const plane = newPlane(4, 4, 1)
    expect(planeTo(plane, 4, 4)).toBe(plane)
    expect(planeTo(plane, 2, 3)).toEqual(newPlane(2, 3, 1))
  })
})

describe('colours', () => {
  test.each([
    [' #F80 ', [255, 136, 0, 255]],
    ['#ff8800', [255, 136, 0, 255]],
    ['#00000080', [0, 0, 0, 128]],
    ['#ffff', null],
    ['red', null],
    ['ff8800', null],
    [123456, null],
  ])('%j', (text, color) => {
    const read = parseColor(text)
    // `read &&` lets null through; otherwise the channels are compared as a list in the order r,
    // g, b, a.
    expect(read && Object.values(read)).toEqual(color)
  })

  test('half a red over nothing is pure red; a layer outside or without opacity changes nothing', () => {
    const clear = () => solid(2, 1, { r: 0, g: 0, b: 0, a: 0 })
    const target = clear()
    // The 4 is a byte offset, so this is the second pixel. Only alpha carries the opacity: 127.5
    // is rounded to 128, and red stays 255.
    blendPixel(target, 4, 255, 0, 0, 0.5)
    expect([...target.data]).toEqual([0, 0, 0, 0, 255, 0, 0, 128])
    const layer = solid(2, 2, { r: 9, g: 9, b: 9, a: 255 })
    const untouched = clear()
    // The first two layers end exactly at the border, one to the right and one above. The third
    // lies inside but has opacity 0.
    drawOver(untouched, layer, 2, 0)
    drawOver(untouched, layer, 0, -2)
    drawOver(untouched, layer, 0, 0, 0)
    expect(untouched).toEqual(clear())
    paint(untouched, newPlane(2, 1, 0.5), { r: 0, g: 0, b: 255, a: 255 })
    expect([...untouched.data.subarray(4)]).toEqual([0, 0, 255, 128])
  })

  test('tone', () => {
    const picture = testPicture(30, 20, false)
    // Neither NaN nor a number given as text has any effect.
    expect(adjustRaster(picture, { gamma: Number.NaN, contrast: '1' })).toEqual(picture)
    const { data } = adjustRaster(picture, { saturation: -1 })
    for (let i = 0; i < data.length; i += 4) expect([data[i + 1], data[i + 2]]).toEqual([data[i], data[i]])
    const flat = adjustRaster(picture, { contrast: -1, brightness: 0.2 })
    // Without contrast only middle grey remains, and brightness is added to it: (0.5 + 0.2) × 255
    // = 178.5, rounded to 179.
    expect([...flat.data.subarray(0, 3)]).toEqual([179, 179, 179])
  })

  test('sharpening strengthens edges and leaves a flat picture alone', () => {
    const flat = solid(9, 9, { r: 10, g: 100, b: 200, a: 50 })
    expect(sharpen(flat, 0)).toBe(flat)
    expect(sharpen(flat, 1)).toEqual(flat)
    const edge = solid(9, 9, { r: 100, g: 100, b: 100, a: 255 })
    drawOver(edge, solid(4, 9, { r: 150, g: 150, b: 150, a: 255 }), 0, 0)
    const { data } = sharpen(edge, 1)
    // Columns 3 and 4 lie on either side of the edge. Each must overshoot its own level, 150 and
    // 100.
    expect(data[3 * 4]).toBeGreaterThan(150)
    expect(data[4 * 4]).toBeLessThan(100)
  })
})
