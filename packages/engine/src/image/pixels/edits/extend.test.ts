/*
 * Pins the rounding of enlarged canvases and the green-screen removal on single pixels.
 */
import { expect, test } from 'vitest'
import { type Extent, outpaintBox } from './extend'
import { keyGreen } from './key-green'

// At 1:3, a height of 1001 needs a width of 334, which in turn raises the height to 1002. The odd
// pixel goes below, so y stays 0.
test.each<[[number, number], Extent, number[]]>([
  [[1000, 1000], { aspect: '16:9' }, [1778, 1000, 389, 0]],
  [[2000, 500], { aspect: '16:9' }, [2000, 1125, 0, 312]],
  [[1600, 900], { aspect: '16:9' }, [1600, 900, 0, 0]],
  [[100, 1001], { aspect: '1:3' }, [334, 1002, 117, 0]],
  [[1000, 800], { left: 0.25 }, [1250, 800, 250, 0]],
  [[1000, 800], { top: 0.5, right: 0.1, bottom: 1 }, [1100, 2000, 0, 400]],
])('%j with %j', ([width, height], extent, [wide, high, x, y]) => {
  expect(outpaintBox({ width, height }, extent)).toEqual({ width: wide, height: high, x, y })
})

test('a green screen becomes transparent and loses its reflections', () => {
  const pixel = (...rgba: number[]) => [
    ...keyGreen({ width: 1, height: 1, data: Uint8Array.from(rgba) }).data,
  ]
  expect(pixel(0, 255, 0, 255)).toEqual([0, 0, 0, 0])
  expect(pixel(90, 90, 90, 200)).toEqual([90, 90, 90, 200])
  // Green drops to 50, the larger of red and blue. An excess of 105 also halves the alpha, while
  // 60 leaves it opaque.
  expect(pixel(10, 155, 50, 255)).toEqual([10, 50, 50, 128])
  expect(pixel(10, 110, 50, 255)).toEqual([10, 50, 50, 255])
})
