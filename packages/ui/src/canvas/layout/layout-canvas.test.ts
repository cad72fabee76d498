/*
 * Pins exact coordinates that the canvas layout yields for small inputs. `framesOf` turns a list
 * of groups into frames, `layoutCanvas` places them, and `corners` flattens the result to text, so
 * that a whole layout compares as one string. Frames without a height get `DEFAULT_H`, which must
 * be 900 for these numbers to hold.
 */
import type { SectionPlaces } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { fitView, type Point, sectionsOf } from './geometry'
import { type LaidFrame, layoutCanvas } from './layout-canvas'

const framesOf = (topics: (string | null)[], more: Partial<LaidFrame> = {}): LaidFrame[] =>
  topics.map((group, index) => ({
    name: `${index}.html`,
    width: 1440,
    group,
    deck: null,
    from: null,
    ...more,
  }))
const corners = (boxes: Point[]) => boxes.map(({ x, y }) => `${x},${y}`).join(' ')
const NONE = new Map<string, number>()
const BOARD = { key: 'b.json', w: 448, h: 208 }

// Frames of one topic are 120 apart, topics 240: hence 1560 and 1680. A saved place is the corner
// of the section's outline, so B's frame starts at 48,52, past the padding (48 and 24) and the
// label (28).
test.each<[(string | null)[], SectionPlaces, string]>([
  [[], {}, ''],
  [['A', 'A', 'A'], { 'design:gone': { x: 0, y: 0 } }, '0,28 1560,28 3120,28'],
  [[null, null, null, null], {}, '0,28 1560,28 0,1196 1560,1196'],
  [['A', 'B', 'C', 'D'], {}, '0,28 1680,28 0,1436 1680,1436'],
  [['A', 'B'], { 'design:B': { x: 0, y: 0 } }, '1728,28 48,52'],
])('frames of the groups %j with the places %j', (groups, saved, expected) =>
  expect(corners(layoutCanvas(framesOf(groups), NONE, [], NONE, { saved }).boxes)).toBe(expected),
)

test('a group and a deck of one name are one section', () => {
  const frames = framesOf([null, 'A', null], { deck: 'A' })
  const keyed = (list: LaidFrame[]) => sectionsOf(layoutCanvas(list, NONE, []).boxes)
  // One frame whose group matches is enough for a `design` key. The width is 3 * 1440 + 2 * 120 +
  // 2 * 48 = 4656.
  expect(keyed(frames)).toMatchObject([{ key: 'design:A', title: 'A', x: -48, y: -24, w: 4656, h: 1000 }])
  expect(keyed(frames.slice(0, 1))).toMatchObject([{ key: 'deck:A' }])
})

test('only the shelf heights decide where rows wrap', () => {
  const frames = framesOf([null, null, null, null])
  const tall = new Map(frames.map(({ name }) => [name, 4000]))
  expect(corners(layoutCanvas(frames, tall, []).boxes)).toBe('0,28 1560,28 0,4296 1560,4296')
  // At height 4000, a single row measures 6120 by 4028, already close to 3:2.
  expect(corners(layoutCanvas(frames, tall, [], tall).boxes)).toBe('0,28 1560,28 3120,28 4680,28')
})

test('the cards are one section with groups inside', () => {
  const { system, cards } = layoutCanvas([], NONE, [], NONE, {
    system: framesOf(['A', 'A', 'B'], { width: 360 }),
  })
  // Cards start at y 508: the empty band of 480, then the label of 28.
  expect([system, corners(cards)]).toEqual([{ x: -48, y: -24, w: 1632, h: 1528 }, '48,508 528,508 1128,508'])
  expect(sectionsOf(cards).map(({ key }) => key)).toEqual(['system:A', 'system:B'])
})

// `gone.json` is not on the canvas, so its frame is laid out like any other. The board's y is 928
// + 480 - 24 = 1384.
test('whiteboards stand below the frames', () =>
  expect(layoutCanvas(framesOf(['A'], { from: 'gone.json' }), NONE, [BOARD]).areas).toEqual([
    { ...BOARD, x: -48, y: 1384 },
  ]))

test.each([
  [{}, '640,52'],
  [{ 'design:A': { x: 5000, y: 0 } }, '5048,52'],
])('frames stand beside their placed whiteboard, unless placed themselves: %j', (own, expected) => {
  const saved = { 'board:b.json': { x: 0, y: 0 }, ...own }
  const { boxes, areas } = layoutCanvas(framesOf(['A'], { from: 'b.json' }), NONE, [BOARD], NONE, { saved })
  expect([corners(boxes), corners(areas)]).toEqual([expected, '0,0'])
})

// Margins leave 1000 by 704 of the viewport. In the last case 1000 / 2000 gives zoom 0.5, so x is
// 48 + 100 * 0.5 = 98.
test.each([
  [[], { z: 1, x: 48, y: 48 }],
  [[{ x: 10, y: 28, w: 1, h: 1 }], { z: 2, x: 28, y: 48 }],
  [[{ x: 0, y: 28, w: 1e6, h: 1 }], { z: 0.05, x: 48, y: 48 }],
  [[{ x: -100, y: 0, w: 2000, h: 10 }], { z: 0.5, x: 98, y: 62 }],
])('%j is fitted as %j', (rects, view) => expect(fitView(rects, 1096, 800)).toEqual(view))
