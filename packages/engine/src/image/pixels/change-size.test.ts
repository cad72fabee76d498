/*
 * Checks resizing and cropping on generated pictures. The tables pin the size and box arithmetic,
 * including rounding and very thin pictures. Where pixels matter, the expected picture is built
 * with the plain resize and crop functions, so these tests cover the choice of box and not the
 * resampling itself.
 */
import { expect, it } from 'vitest'
import { testPicture } from '../../../testing/pictures'
import { type CropArea, changeSize, cropTo, type NewSize } from './change-size'
import { solid } from './composite'
import { crop, resize } from './resize'

it.each<[number, number, NewSize, number, number]>([
  [64, 48, { width: 32 }, 32, 24],
  [64, 48, { height: 96, mode: 'fill' }, 128, 96],
  [200, 100, { width: 100, height: 100 }, 100, 50],
  [200, 1, { width: 100, height: 100, mode: 'fit' }, 100, 1],
  [20, 10, { width: 100, height: 100 }, 100, 50],
  [200, 100, { width: 100, height: 100, mode: 'stretch' }, 100, 100],
  [300, 101, { width: 70, height: 90, mode: 'fill' }, 70, 90],
])('%d × %d resized to %j is %d × %d', (width, height, size, newWidth, newHeight) => {
  const { data, ...made } = changeSize(testPicture(width, height), size)
  expect(made).toEqual({ width: newWidth, height: newHeight })
  expect(data).toHaveLength(newWidth * newHeight * 4)
})

it('fills a size with the middle of the picture', () => {
  const photo = testPicture(200, 100)
  // Filling takes the larger factor, 0.5, which gives 100 × 50; cutting 50 columns from the middle
  // starts at 25.
  expect(changeSize(photo, { width: 50, height: 50, mode: 'fill' })).toEqual(
    crop(resize(photo, 100, 50), 25, 0, 50, 50),
  )
})

it('refuses a size without pixels', () => {
  // The missing height rounds from 0.1 to 0. Fit mode would raise it to 1, but a size with one
  // side given is passed on as calculated.
  expect(() => changeSize(testPicture(100, 1), { width: 10 })).toThrow('크기가 맞지 않아요')
})

it('leaves no dark edge around a cut-out', () => {
  const picture = solid(40, 40, { r: 255, g: 255, b: 255, a: 255 })
  // Clears the top 19 rows to transparent black. One new row covers four old ones, so the border
  // falls inside a new row and has to be blended.
  for (let i = 0; i < 19 * 40 * 4; i++) picture.data[i] = 0
  const { data } = changeSize(picture, { width: 10 })
  // `i | 3` is the alpha byte of the same pixel, so this keeps the colour bytes of pixels that
  // show.
  const visible = data.filter((_, i) => i % 4 !== 3 && (data[i | 3] ?? 0) > 0)
  expect(Math.min(...visible)).toBe(255)
})

// For 50 × 101 at 16:9, the full width of 50 allows 28 rows, starting at floor(73 / 2) = 36. At
// 1:999 both sides round down to 0 and are raised to one pixel.
it.each<[number, number, CropArea, [x: number, y: number, width: number, height: number]]>([
  [100, 50, { aspect: '1:1' }, [25, 0, 50, 50]],
  [50, 101, { aspect: '16:9' }, [0, 36, 50, 28]],
  [3, 100, { aspect: '1:999' }, [1, 50, 1, 1]],
  [100, 50, { x: 1, y: 2, width: 99, height: 48 }, [1, 2, 99, 48]],
])('%d × %d cropped to %j', (width, height, area, box) => {
  const photo = testPicture(width, height)
  expect(cropTo(photo, area)).toEqual(crop(photo, ...box))
})

it('refuses an area outside the picture', () => {
  const area = { x: 0, y: 0, width: 101, height: 10 }
  expect(() => cropTo(testPicture(100, 50), area)).toThrow('자르는 영역이 이미지(100×50) 밖이에요')
})
