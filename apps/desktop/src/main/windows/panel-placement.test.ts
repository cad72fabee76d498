/*
 * Checks the pure placement functions with made-up displays, so no window is opened. Saved places
 * go through `readSavedPlaces` first and then `placeFor`, the same path that stored JSON takes,
 * while `audiencePlace` is called directly. The expected rectangles follow from the two displays
 * below, so changing a display's size means working them out again.
 */
import { expect, test } from 'vitest'
import type { Display } from '../platform'
import { audiencePlace, placeFor, readSavedPlaces } from './panel-placement'

const display = (id: number, x: number, width: number, height: number): Display => ({
  id,
  bounds: { x, y: 0, width, height },
  workArea: { x, y: 0, width, height: height - 40 },
  scale: 1,
  primary: id === 1,
})
const desk = display(1, 0, 1920, 1080)
const projector = display(2, 1920, 1024, 768)
const rect = (x: unknown, y: number, width: number, height: number) => ({ x, y, width, height })
/**
 * The default 960 x 760 panel centred in the desk's work area of 1920 x 1040: x = (1920 - 960) /
 * 2, y = (1040 - 760) / 2.
 */
const MIDDLE = rect(480, 140, 960, 760)

// The limit is 80 x 80 = 6400 visible pixels. At y 1008, 32 rows of 200 stay above the task bar,
// exactly 6400; at 1009 only 6200 do.
test.each([
  ['on the second display', rect(2000.4, 10.5, 500, 400), 2, rect(2000, 11, 500, 400)],
  ['on a display that is unplugged', rect(2000, 10, 500, 400), 3, MIDDLE],
  ['with just enough to be seen', rect(-140, 0, 300, 150), 1, rect(-140, 0, 300, 150)],
  ['with a strip of enough area', rect(0, 1008, 200, 150), 1, rect(0, 1008, 200, 150)],
  ['almost behind the task bar', rect(0, 1009, 200, 150), 1, MIDDLE],
  ['too narrow', rect(0, 0, 199, 400), 1, MIDDLE],
  ['too low', rect(0, 0, 400, 149), 1, MIDDLE],
  ['with a text for a number', rect('0', 0, 400, 400), 1, MIDDLE],
  ['without a display', rect(0, 0, 400, 400), null, MIDDLE],
])('a panel saved %s', (_, bounds, displayId, place) => {
  const saved = readSavedPlaces({ doc: { bounds, displayId } })
  expect(placeFor(saved.doc, [desk, projector], desk)).toEqual(place)
})

test('a first panel fits a small display', () => {
  // The height is cut from 760 to the 728 of the work area, and x is 1920 + (1024 - 960) / 2.
  expect(placeFor(undefined, [projector], projector)).toEqual(rect(1952, 0, 960, 728))
})

test.each([
  ['the other of two displays', [desk, projector], 1, { ...projector.bounds, fullscreen: true }],
  [
    'the first, when the presenter is on the second',
    [desk, projector],
    2,
    { ...desk.bounds, fullscreen: true },
  ],
  ['a window on the only display', [desk], 1, { ...rect(320, 160, 1280, 720), fullscreen: false }],
  ['all of it without a presenter', [desk], undefined, { ...desk.bounds, fullscreen: true }],
])('the audience gets %s', (_, displays, mainOn, place) => {
  expect(audiencePlace(displays, mainOn)).toEqual(place)
})
