/*
 * Checks both directions of the pixel conversion: `toPixels` must put a second display where the
 * two scales leave it, and `displayAtPixel` must lead from such pixels back to the right display.
 */
import { expect, test } from 'vitest'
import { displayAtPixel, toPixels } from './displays'

const display = (id: number, scale: number, x: number, y: number, width: number, height: number) => {
  const bounds = { x, y, width, height }
  return { id, bounds, workArea: bounds, scale, primary: id === 1 }
}
const LAPTOP = display(1, 1.5, 0, 0, 1280, 800) // 1920 × 1200 pixels

// In the second row, display 2 ends 120 units above the laptop's lower edge, so its y is 1200 -
// 120 × 1.5 - 1080 = -60.
test.each([
  ['right of it, lower', display(2, 1, 1280, 200, 1920, 1080), { x: 1920, y: 300 }],
  ['left of it, higher', display(2, 1, -1920, -400, 1920, 1080), { x: -1920, y: -60 }],
  ['above it, wider on both sides', display(2, 2, -100, -1080, 1920, 1080), { x: -200, y: -2160 }],
  ['at the same scale', display(2, 1.5, 0, 800, 1280, 800), { x: 0, y: 1200 }],
])('a second display %s has its place in real pixels', (_, second, corner) => {
  const displays = [LAPTOP, second]
  const { bounds, scale } = second
  const size = { width: bounds.width * scale, height: bounds.height * scale }
  expect(toPixels(displays, bounds)).toEqual({ ...corner, ...size })
  const last = { x: corner.x + size.width - 1, y: corner.y + size.height - 1 }
  expect([corner, last, { x: 5, y: 5 }].map((point) => displayAtPixel(displays, point).id)).toEqual([2, 2, 1])
})

test('displays that rounding has moved apart are still told from each other', () => {
  // The unit from x = 853 to 854 belongs to neither display, which `ROUNDING` tolerates. In pixels
  // display 2 then spans 1.5 to 1281, so the point at 0 lies outside both and goes to the nearest.
  const displays = [display(1, 1.5, 854, 0, 1279, 720), display(2, 1.5, 0, 38, 853, 682)]
  const points = [0, 300, 1278, 1283, 3199].map((x) => ({ x, y: 400 }))
  expect(points.map((point) => displayAtPixel(displays, point).id)).toEqual([2, 2, 2, 1, 1])
})
