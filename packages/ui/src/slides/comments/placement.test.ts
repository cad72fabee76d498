import { expect, test } from 'vitest'
import { pinAt, placeOf, popAt, regionShare } from './placement'
import { whenOf } from './texts'

const LAYER = { w: 960, h: 540 }

test.each([
  [{ x: 1900, y: 1000, w: 100, h: 200 }, [0.9896, 0.9259, 0.0104, 0.0741]],
  [{ x: -5, y: 0, w: 0, h: 540 }, [0, 0, 0.0001, 0.5]],
  [{ x: 1920, y: 1080, w: 9, h: 9 }, [0.9999, 0.9999, 0.0001, 0.0001]],
])('the region %j stays inside the slide', (box, shares) => {
  expect(regionShare(box, 1920, 1080)).toEqual(shares)
})

test.each([
  ['below', { y: 0, h: 100 }, { left: 676, top: 66 }],
  ['above', { y: 900, h: 100 }, { left: 676, bottom: 106 }],
  ['at the top', { y: 100, h: 900 }, { left: 676, top: 4 }],
])("an element's box opens %s", (_, span, popup) => {
  const place = placeOf({ at: 7 }, [{ at: 7, x: 1800, w: 120, ...span }], LAYER, 0.5)
  expect(popAt(place, LAYER)).toEqual(popup)
  expect(place && pinAt(place, LAYER).left).toBe(948)
})

test('a comment whose element is gone has no place, and says so', () => {
  const comment = { id: 'a', text: '크게', ts: new Date(2026, 2, 5, 9, 7).getTime(), at: null }
  expect(placeOf(comment, [], LAYER, 0.5)).toBeUndefined()
  expect(popAt(undefined, LAYER)).toEqual({ left: 4, top: 16 })
  expect(whenOf(comment)).toBe('3월 5일 09:07 · 요소가 없어졌어요')
})
