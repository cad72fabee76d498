import { expect, test } from 'vitest'
import {
  ALL,
  type Direction,
  elapsedText,
  morphBetween,
  stepper,
  touchGo,
  transitionBetween,
} from './show-rules'

const STEPS = [2, undefined, 1]

test.each<[string, number[], Direction, number[]]>([
  ['a build step first', [0, 1], 1, [0, 2]],
  ['then the next slide', [0, 2], 1, [1, 0]],
  ['past a slide that has not reported', [1, 0], 1, [2, 0]],
  ['not beyond the end', [2, 1], 1, [2, 1]],
  ['not before the start', [0, 0], -1, [0, 0]],
  ['back from a step that the slide lacks', [0, 7], -1, [0, 1]],
  ['back to a whole slide', [1, 0], -1, [0, 2]],
  ['also when its steps are unknown', [2, 0], -1, [1, ALL]],
])('stepping: %s', (_, [index = 0, step = 0], direction, to) => {
  expect(Object.values(stepper({ index, step }, 3, (at) => STEPS[at], direction))).toEqual(to)
})

test('a move takes the transition of the later slide, and only neighbours of one size share elements', () => {
  const slides = [
    { name: 'a', width: 1920, height: 1080, transition: 'none' },
    { name: 'b', width: 1920, height: 1080, transition: 'slide' },
    { name: 'c', width: 1280, height: 720, transition: null },
    { name: 'd', width: 1920, height: 1080, transition: null },
  ] as const
  expect([transitionBetween(slides, 1, 0), transitionBetween(slides, 1, 2)]).toEqual(['slide', 'fade'])
  const item = (id: string, x: number) => ({ id, x, y: 0, w: 1, h: 1 })
  const items = new Map(slides.map(({ name }, x) => [name, [item(name, x), item('logo', x)]]))
  expect([0, 2, 3].map((to) => morphBetween(slides, 1, to, items))).toEqual([[item('logo', 1)], [], []])
})

test.each([
  [[300, 300], [220, 310], 1],
  [[300, 300], [350, 300], -1],
  [[300, 300], [240, 380], null],
  [[300, 300], [270, 300], 1],
  [[150, 300], [150, 300], -1],
  [[150, 150], [150, 150], 'bar'],
])('a touch from %j to %j means %s', ([x = 0, y = 0], [toX = 0, toY = 0], meaning) => {
  expect(touchGo({ x, y }, { x: toX, y: toY }, { x: 100, y: 100, width: 400, height: 400 })).toBe(meaning)
})

test('the clock shows hours only from the first on', () => {
  expect([999, 3_599_999, 3_600_000].map(elapsedText)).toEqual(['00:00', '59:59', '1:00:00'])
})
