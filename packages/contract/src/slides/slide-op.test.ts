/*
 * Checks both directions of the slide messages: operations built by slideOpFor must survive
 * slideOpOf unchanged, and malformed ones must yield null. The last test does the same for
 * positions with slideGoOf, at the edges of its limits.
 */
import { expect, test } from 'vitest'
import { slideGoOf } from './slide-go'
import { type SlideAction, slideOpFor, slideOpOf } from './slide-op'

const slides = [{ name: '01.html', base: 5 }]

test.each<SlideAction>([
  { kind: 'add', after: null },
  { kind: 'add', after: '01.html', layout: '표지' },
  { kind: 'duplicate', name: '01.html' },
  { kind: 'delete', name: 'gone.HTM' },
  { kind: 'restore', trashed: '0123456789AB-01.html' },
  { kind: 'hide', name: '01.html', hidden: false },
  { kind: 'transition', name: '01.html', transition: 'none' },
])('the operation for %j passes the check', (action) => {
  // "gone.HTM" is not among the known slides, so its base becomes 0, which still passes. The
  // strict comparison also fails if an absent layout came back as an undefined key.
  const op = slideOpFor(action, 'q3', [{ name: '01.html', updatedAt: 5 }])
  expect(slideOpOf(op)).toStrictEqual(op)
})

// Most cases break a single rule. For example, 196 letters plus ".html" make 201 characters, one
// more than a slide name may have.
test.each([
  null,
  { op: 'constructor' },
  { op: 'delete', name: '01.html', base: 1, extra: 1 },
  { op: 'delete', name: '01.html' },
  { op: 'delete', name: '01.html', base: Number.NaN },
  { op: 'delete', name: '../01.html', base: 1 },
  { op: 'delete', name: '.01.html', base: 1 },
  { op: 'delete', name: 'deck.json', base: 1 },
  { op: 'delete', name: `${'a'.repeat(196)}.html`, base: 1 },
  { op: 'transition', name: '01.html', base: 1, transition: 'Fade' },
  { op: 'restore', trashed: '0123456789ab-../01.html' },
  { op: 'add', deck: 'q3', slides },
  { op: 'add', deck: 'q3', after: null, slides, layout: '../x' },
  { op: 'duplicate', name: '01.html', slides, layout: 'x' },
  { op: 'duplicate', name: '01.html', slides: [{ ...slides[0], hidden: true }] },
  { op: 'duplicate', name: '01.html', slides: Array(201).fill(slides[0]) },
])('%j is no operation', (value) => {
  expect(slideOpOf(value)).toBeNull()
})

test('a position is passed on with its own fields alone, and only within the limits', () => {
  const go = { sessionKey: 's:1', deck: 'q3', index: 199, step: 50 }
  // Unusable optional fields are dropped instead of rejecting the whole message.
  expect(slideGoOf({ ...go, end: 1, more: 1, name: '가'.repeat(201) })).toStrictEqual(go)
  expect(slideGoOf({ ...go, name: '1.html', end: true })).toStrictEqual({ ...go, name: '1.html', end: true })
  for (const wrong of [{ index: 200 }, { step: 51 }, { step: 0.5 }, { deck: 'a/b' }, { sessionKey: '' }]) {
    expect(slideGoOf({ ...go, ...wrong })).toBeNull()
  }
})
