/*
 * Checks the reader of page messages from both sides: malformed messages must give null, and
 * usable ones must come back with limited values and without unknown fields. The helper `read`
 * adds the expected source, so a case lists only the fields that matter to it. The last test pins
 * the format of the page key.
 */
import { expect, test } from 'vitest'
import { pageKey } from './page-key'
import { readDesignMessage } from './read-message'

/**
 * The message is spread last, so a case can replace the source, as the first refusal does.
 */
const read = (message: object) => readDesignMessage({ source: 'pelmoria-design', ...message })
const box = { x: 1, y: 2, w: 3, h: 4 }
const many = <Item>(length: number, make: (index: number) => Item) =>
  Array.from({ length }, (_, i) => make(i))
const move = { at: 5, edit: { move: { x: 1, y: 2 } } }

// The list cases exceed a limit and are refused whole, not shortened. The long text comes with a
// valid move, which shows that the reader does not fall back to the move.
test.each<[string, object]>([
  ['another source', { source: 'pelmoria-ui', type: 'ready' }],
  ['an unknown type', { type: 'send' }],
  ['a height as text', { type: 'height', height: '300' }],
  ['201 shared elements', { type: 'morph', items: many(201, (i) => ({ id: `a${i}`, ...box })) }],
  ['five websites', { type: 'embeds', items: many(5, () => ({ url: 'https://a.example', ...box })) }],
  ['an upper-case tag', { type: 'picked', tag: 'DIV' }],
  ['a region without a width', { type: 'region', ...box, w: Number.NaN }],
  ['an edit of a style', { type: 'edit', at: 1, edit: { style: { color: 'red' } } }],
  ['an edit without an element', { type: 'edit', at: 1.5, edit: { text: '가' } }],
  ['too long a text', { type: 'edit', at: 1, edit: { ...move.edit, text: '가'.repeat(10001) } }],
  ['a text among moves', { type: 'edits', items: [move, { at: 6, edit: { text: '가' } }] }],
  ['no edits', { type: 'edits', items: [] }],
  ['another key', { type: 'key', key: 'Enter' }],
])('refuses %s', (_, message) => {
  expect(read(message)).toBeNull()
})

// In the first morph case the far x is clamped, the repeated id loses to the first entry, `a b`
// fails the id pattern and `[1]` has no usable fields. Equal embeds and equal edits both stay,
// because those lists have no key. An empty text is a valid edit, and `typing` with a move still
// gives a message, with null as its words.
test.each<[string, object, object]>([
  ['height', { height: 50 }, { height: 120 }],
  ['height', { height: 9000 }, { height: 8000 }],
  ['deck', { steps: 80 }, { steps: 50, notes: '' }],
  [
    'morph',
    { items: [{ id: '제목', ...box, x: -1e9 }, { id: '제목', ...box }, { id: 'a b', ...box }, [1]] },
    { items: [{ id: '제목', ...box, x: -20000 }] },
  ],
  [
    'morph',
    { items: many(60, (i) => ({ id: `a${i}`, ...box })) },
    { items: many(50, (i) => ({ id: `a${i}`, ...box })) },
  ],
  ['boxes', { items: [{ at: 0, ...box, w: 2.6 }, { at: 0, ...box }, box] }, { items: [{ at: 0, ...box }] }],
  [
    'embeds',
    {
      items: ['HTTPS://A.example', 'http://a.example', 'https://me:pw@a.example', 'https://a.example'].map(
        (url) => ({ url, ...box, w: 0 }),
      ),
    },
    { items: many(2, () => ({ url: 'https://a.example/', ...box, w: 1 })) },
  ],
  [
    'picked',
    { at: -1, tag: 'a'.repeat(45), text: '가'.repeat(301) },
    { at: null, tag: 'a'.repeat(40), selector: '', text: '가'.repeat(300), html: '' },
  ],
  ['region', { ...box, x: -5, w: 0 }, { ...box, x: 0, w: 1, text: '', count: 0 }],
  ['edit', { at: 1, edit: { ...move.edit, text: '' } }, { at: 1, edit: { text: '' } }],
  ['edits', { items: [{ ...move, extra: 1 }, move] }, { items: [move, move] }],
  ['typing', { words: { at: 1, edit: { text: '', more: 1 } } }, { words: { at: 1, edit: { text: '' } } }],
  ['typing', { words: move }, { words: null }],
  ['edit-miss', { text: 'yes' }, { text: false }],
  ['key', { key: 'undo', shift: 'yes' }, { key: 'undo', shift: false }],
])('cleans "%s" (%#)', (type, sent, cleaned) => {
  expect(read({ type, ...sent })).toEqual({ type, ...cleaned })
})

test('a selection keeps its sound entries, with safe style values only', () => {
  const item = { at: 7, ...box, x: 1.234, tx: 0, ty: 5, tag: 'div' }
  // The quote and the angle brackets in `fontWeight` are outside the allowed characters, so the
  // value becomes empty while the entry stays.
  const style = { fontSize: 16.5, color: 'rgb(0, 0, 0)', fontWeight: '"><b' }
  const inline = { color: 'red', position: 'fixed', top: '' }
  // Only the middle entry survives: the first has no `tx`, and the last repeats offset 7. The kept
  // one claims to be an image, but its tag is `div`, so `img` turns false.
  const items = [{ ...item, at: 8, tx: undefined }, { ...item, img: true, dw: -3, style, inline }, item]
  const empty = { fontWeight: '', fontStyle: '', textAlign: '', lineHeight: '', letterSpacing: '' }
  expect(read({ type: 'selection', items })).toEqual({
    type: 'selection',
    items: [
      {
        ...item,
        x: 1.23,
        dw: 0,
        dh: 0,
        text: false,
        img: false,
        style: { ...style, ...empty },
        inline: { color: 'red' },
      },
    ],
  })
})

test('a page key is the hash and the length', () => {
  // The literal also pins base 36, so a change of the hash constants or of the radix fails here.
  expect(pageKey('abc')).toBe('7aigaz.3')
})
