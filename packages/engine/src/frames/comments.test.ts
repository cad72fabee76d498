/*
 * Covers design comments that are stored as HTML comments inside the page: adding, updating and
 * removing them, finding their element, and hiding them from the rendered page. The id and time
 * are injected so that whole texts can be compared.
 */
import type { CommentEdit } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { applyComment, commentsOf, withoutComments } from './comments'
import { markElements } from './mark-elements'
import { commentEditOf, commentText } from './stored-comment'

const [id, other] = ['0123456789abcdef', 'zzzzzzzz']
const fixedIdAndTime = () => ({ id, ts: 7 })
const stored = (key: string, text = 'a') => `<!--${commentText({ id: key, text, ts: 1 })}-->`

test('a comment stands right before its element, whatever its text holds, and never reaches a page', () => {
  const text = ' --> <!-- "가"\n'
  const raw = applyComment('<body> <p>a</p>', 7, { text }, fixedIdAndTime)
  // "--", "<" and ">" are stored as JSON escapes, so the "-->" in the text cannot end the HTML
  // comment early. Parsing the JSON gives the text back.
  expect(raw).toBe(
    String.raw`<body> <!-- pmx-comment {"id":"${id}","text":" \u002d\u002d\u003e \u003c!\u002d\u002d \"` +
      String.raw`X\"\n","ts":7} --><p>a</p>`.replace('X', '가'),
  )
  // The new comment pushes the paragraph to the right, so its offset has to be read again. The
  // mark below carries this offset in the file, although the comment is gone from the output.
  const at = raw.indexOf('<p>')
  expect(commentsOf(raw)).toEqual([{ id, text, ts: 7, at }])
  expect(markElements(raw)).toBe(`<body> <p data-pmx-at="${at}">a</p>`)
})

// The bar shows where the comment lands: before the body's end tag, before that of the html
// element if the body has none, or at the end of the text.
test.each([
  ['<body>a</body></html>', '<body>a|</body></html>'],
  ['<html><body>a</html>', '<html><body>a|</html>'],
  ['a', 'a|'],
])('a region comment on %s is rounded, updated in place and removed', (raw, place) => {
  // The offset 0 plays no part for a region. 0.50004 is rounded to 0.5, so the region still ends
  // at 1.
  const added = applyComment(raw, 0, { region: [0.5, 0.5, 0.50004, 0.5], text: 'a' }, fixedIdAndTime)
  expect(added.replace(/<!--.*-->/, '|')).toBe(place)
  // An update keeps the id, time and region, and only the text changes.
  const updated = applyComment(added, 0, { update: id, text: 'b' })
  expect(commentsOf(updated)).toEqual([{ id, text: 'b', ts: 7, region: [0.5, 0.5, 0.5, 0.5] }])
  expect(applyComment(updated, 0, { remove: id })).toBe(raw)
})

test('stacked comments share their element, and one before plain text has none', () => {
  const raw = `<body>${stored(id)}\n<!-- x -->${stored(other)}<p></p>${stored('yyyyyyyy')}text<p></p>`
  // The search passes over blanks, other stored comments and ordinary ones. Text right after the
  // third comment stops it, hence null.
  expect(commentsOf(raw).map(({ at }) => at)).toEqual([raw.indexOf('<p>'), raw.indexOf('<p>'), null])
})

test('a comment changed by hand is hidden but not listed, and script text is no comment', () => {
  const script = `<script>${stored(other)}</script>`
  // One copy has an extra blank in its JSON and the other an extra key. Either makes it
  // unreadable, but the marker is still there, so `withoutComments` removes both.
  const raw = stored(id).replace('"ts":1', '"ts": 1') + stored(id).replace('}', ',"by":"me"}') + script
  expect(commentsOf(raw)).toEqual([])
  expect(withoutComments(raw)).toBe(script)
  expect(() => applyComment(raw, 0, { update: id, text: 'b' })).toThrow('editNoComment')
})

test('of two comments with one id the first counts', () => {
  const raw = `${stored(id, 'first')} ${stored(id, 'second')}`
  expect(commentsOf(raw)).toMatchObject([{ text: 'first' }])
  // Only the first copy goes, so the second would be listed from then on.
  expect(applyComment(raw, 0, { remove: id })).toBe(` ${stored(id, 'second')}`)
})

test('a file lists 200 comments and takes no more', () => {
  const raw = `<p></p>${Array.from({ length: 201 }, (_, n) => stored(`comment${n}`)).join('')}`
  expect(commentsOf(raw)).toHaveLength(200)
  expect(() => applyComment(raw, 0, { text: 'a' })).toThrow('editTooManyComments')
  expect(() => applyComment('<p></p>', 1, { text: 'a' })).toThrow('editNoElement')
})

// Covers blank and overlong text, a region without width, one that passes the edge (0.5 + 0.5002),
// an id that is too short and a removal with an extra key.
test.each<CommentEdit>([
  { text: '  ' },
  { text: 'a'.repeat(2001) },
  { region: [0, 0, 0, 1], text: 'a' },
  { region: [0.5, 0, 0.5002, 1], text: 'a' },
  { update: 'short', text: 'a' },
  { remove: id, text: 'a' },
])('is no comment edit: %#', (edit) => {
  expect(commentEditOf(edit)).toBeNull()
})
