import type { DesignFrame } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { showOf, updatedSlides } from './show'

const slide = (name: string, html = '') => ({ name, html, deck: 'd', height: 1080 }) as DesignFrame

test.each([
  ['b', 'b', 1],
  ['c', 'a', 1],
  ['b', 'bc', 0],
  ['gone', '', 0],
  ['a', 'abc', undefined],
])('with %s selected and "%s" hidden the show starts at %s', (selected, hidden, start) => {
  const frames = [...'abc'].map((name) => ({ ...slide(name), hidden: hidden.includes(name) }))
  expect(showOf(frames, 'd', selected)?.start).toBe(start)
})

test.each([
  [false, ['new', 'read', 'deleted']],
  [true, ['old', 'read', 'deleted']],
])('a show takes pages as they arrive and keeps a deleted slide (frozen: %s)', (frozen, pages) => {
  const before = [slide('a', 'old'), slide('b'), slide('c', 'deleted')]
  const now = updatedSlides(before, [slide('a', 'new'), slide('added', 'x'), slide('b', 'read')], frozen)
  expect(now.map(({ html }) => html)).toEqual(pages)
})
