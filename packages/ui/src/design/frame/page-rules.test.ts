/*
 * Tables of inputs and expected results for four sandbox helpers: translate parsing, conversion of
 * viewport units, snapping, and the meaning of key presses. Each helper is called directly with
 * plain values, so no page or DOM is set up and the cases don't depend on each other.
 */
import { expect, test } from 'vitest'
import { frameKeyOf } from '../../../sandbox/design/keys'
import { parseTranslate } from '../../../sandbox/design/placement'
import { snapBox } from '../../../sandbox/design/snapping'
import { inPixels } from '../../../sandbox/design/view-units'

// A percentage counts against the width for x and the height for y: `calc(-50% - 10px)` of 400 is
// -210, `calc(25% + 1e+02px)` of 200 is 150. A missing y is 0 and a third value is ignored.
test.each([
  ['none', 0, 0],
  ['12.5px', 12.5, 0],
  ['-50% -50%', -200, -100],
  ['calc(-50% - 10px) calc(25% + 1e+02px) 7px', -210, 150],
])('the translate "%s" of a 400 × 200 box', (value, x, y) => {
  expect(parseTranslate(value, 400, 200)).toEqual({ x, y })
})

// 100 units of viewport height are 900px here, so `-.5VH` is -4.5px. Widths stay, and so does text
// that only looks like a unit inside a variable's name, a URL or a string.
test.each([
  ['calc(100svh - 4rem)', 'calc(900px - 4rem)'],
  ['-.5VH 10lvh 10vw', '-4.5px 90px 10vw'],
  ['var(--hero-100vh, 50vh)', 'var(--hero-100vh, 450px)'],
  ['url(a/1vh.png) "100vh"', 'url(a/1vh.png) "100vh"'],
])('%s in pixels', (value, fixed) => {
  expect(inPixels(value)).toBe(fixed)
})

test('a box snaps to the nearest line, the first of equally near ones; a resize only with its far edges', () => {
  const box = { x: 100, y: 100, w: 40, h: 40 }
  expect(snapBox(box, [95, 123, 137, 143, 143], [147], 6, 'move')).toEqual({
    dx: 3,
    dy: 0,
    xs: [123, 143],
    ys: [],
  })
  expect(snapBox(box, [101], [134], 6, 'size')).toEqual({ dx: 0, dy: -6, xs: [], ys: [134] })
})

const PLAIN = { code: '', ctrlKey: false, metaKey: false, altKey: false, shiftKey: false }

// A letter that is not Latin falls back to the physical key, as `ㅊ` on KeyC does, but a Latin `y`
// on KeyZ counts as y.
test.each([
  ['edit', { key: 'ㅊ', code: 'KeyC' }, 'comment'],
  ['edit', { key: 'c', ctrlKey: true }, undefined],
  ['edit', { key: 'Z', metaKey: true, shiftKey: true }, 'redo'],
  ['edit', { key: 'y', code: 'KeyZ', ctrlKey: true }, 'redo'],
  ['edit', { key: 'Y', ctrlKey: true, shiftKey: true }, undefined],
  ['edit', { key: 'z', ctrlKey: true, altKey: true }, undefined],
  ['edit', { key: 'i' }, 'panel'],
  ['edit', { key: 'ArrowUp' }, undefined],
  ['pick', { key: 'z', ctrlKey: true }, undefined],
  ['pick', { key: 'Escape', altKey: true }, 'escape'],
  ['touch', { key: 'Escape' }, undefined],
] as const)('in %s mode with nothing selected, %o means %s', (mode, press, key) => {
  expect(frameKeyOf({ ...PLAIN, ...press }, mode, false)).toBe(key)
})
