/*
 * Tests the way from a marked page to an edited source. `markElements` stamps each editable
 * element with its offset in the file, and `applyEdit` and `applyEdits` take such an offset to
 * find the element again. The tables compare whole texts, so a change to any other byte fails too.
 * The last table covers the values that `designEditOf` refuses before an edit can reach the page.
 */
import type { DesignEdit, EditRecord } from '@pelmoria/contract'
import { describe, expect, test } from 'vitest'
import { applyEdit, applyEdits } from './apply-edit'
import { designEditOf } from './edit-record'
import { markElements } from './mark-elements'
import { sourceElements } from './source-tree'

describe('marking', () => {
  // The third column names the tags that get a mark, in document order. The parser adds a table
  // body and a second <b> that have no tag of their own in the source, so there is no offset to
  // give them.
  test.each([
    [
      'the head and opaque elements',
      '<head><link></head><body><noscript><p></p></noscript><template><p></p></template><object><p></p></object><i></i>',
      ['i'],
    ],
    ['an SVG title', '<svg><title>t</title><path/></svg>', ['svg', 'path']],
    ['an implied table body', '<table><tr><td>a</td></tr></table>', ['table', 'tr', 'td']],
    ['the copies of a badly nested tag', '<p><b>a</p><p>b</b></p>', ['p', 'b', 'p']],
  ])('leaves out %s', (_, raw, tags) => {
    expect([...markElements(raw).matchAll(/<(\w+) data-pmx-at="\d+"/g)].map(([, tag]) => tag)).toEqual(tags)
    // Taking the marks out again must give the source back, so marking only inserts.
    expect(markElements(raw).replace(/ data-pmx-at="\d+"(?! data)/g, '')).toBe(raw)
  })

  test('counts UTF-16 units, a byte-order mark too, and stamps before a stale mark', () => {
    const raw = '\uFEFF<!doctype html><head><meta></head><body>😀\r\n<p data-pmx-at="1">가</p></body>'
    // This is 45: the byte-order mark counts as one, the emoji as two and the line break as two.
    const at = raw.indexOf('<p')
    // The output lacks the byte-order mark, but the offset still counts it, because it refers to
    // the file. The new mark comes first because HTML parsers keep the first of two attributes
    // with the same name.
    expect(markElements(raw)).toBe(raw.slice(1).replace('<p', `<p data-pmx-at="${at}"`))
    expect(applyEdit(raw, at, { text: '나' })).toBe(raw.replace('가', '나'))
  })

  test('inlines the pictures that the reader has, and asks for nothing but picture paths', () => {
    const asked: string[] = []
    const html = markElements(
      '<img src=a.png><img src="b.png"><img src="../c.png"><img src="https://x/d.png">',
      (src) => {
        asked.push(src)
        // "$&" would insert the matched text if the result went through a plain string
        // replacement. The quote and the ampersand must also be escaped to stay inside the
        // attribute.
        return src === 'a.png' ? 'data:"$&' : null
      },
    )
    // The parent path and the web address never reach the reader. "b.png" is asked for, gets null
    // and keeps its source.
    expect(asked).toEqual(['a.png', 'b.png'])
    expect(html).toContain('<img data-pmx-at="0" src="data:&quot;$&amp;"><img data-pmx-at="15" src="b.png">')
  })

  test('survives a page that nests deeper than the call stack', () => {
    // A recursive walk could overflow the call stack at this depth.
    expect(sourceElements('<span>'.repeat(20_000))).toHaveLength(20_000)
  })
})

describe('an edit of the first element', () => {
  const move = { move: { x: 1, y: 2 } }
  const src = { src: 'assets/b.png' }

  // Moves are clamped to 20000 px either way and sizes to at least 1 px, and 10.6 rounds to 11. A
  // changed property moves to the end of the style, whatever its case, and a semicolon inside
  // url() or quotes does not split it. Only U+2028 brings in the pre-line style; a plain line
  // break does not. When `srcset` is removed directly before `alt`, the blank must stay to
  // separate the two.
  test.each<[string, EditRecord, string]>([
    ['<p  class=a>a &lt; b</p >', { text: '<b> & $&\n' }, '<p  class=a>&lt;b&gt; &amp; $&amp;\n</p >'],
    ['<p></p>', { text: 'a' }, '<p>a</p>'],
    ['<p style="top:0">\n  a</p>', { text: 'a\u2028b' }, '<p style="top:0; white-space: pre-line">a\nb</p>'],
    ['<P>', { move: { x: 25_000, y: -30_000 } }, '<P style="translate: 20000px -20000px">'],
    [
      "<p STYLE='Width:5px;top:0;'>",
      { size: { w: 0, h: 10.6 } },
      '<p style="top:0; width: 1px; height: 11px; box-sizing: border-box">',
    ],
    [
      '<p style="translate:9px;background:url(a;b);content:&quot;;&quot;">',
      move,
      '<p style="background:url(a;b); content:&quot;;&quot;; translate: 1px 2px">',
    ],
    ['<p style="top:0"id="a">', move, '<p style="top:0; translate: 1px 2px"id="a">'],
    [
      '<p style id=a>',
      { style: { color: 'var(--ink)', left: '-1.5em' } },
      '<p style="color: var(--ink); left: -1.5em" id=a>',
    ],
    ['<img\n  srcset="a 2x" src=a.png sizes=9px>', src, '<img src="assets/b.png">'],
    ['<img srcset="a 2x"alt="a">', src, '<img src="assets/b.png" alt="a">'],
  ])('%s with %j', (raw, edit, result) => {
    // The trailing comment shows that text after the element is left alone.
    expect(applyEdit(`${raw}<!-- rest -->`, 0, edit)).toBe(`${result}<!-- rest -->`)
  })

  // Text can replace only plain text between a start and an end tag that are both in the source. A
  // child, a missing end tag or a stray "</i>" therefore refuses it. Offset 1 lies inside the tag,
  // and a script is no editable element.
  test.each<[string, number, EditRecord, string]>([
    ['<p>a <b>b</b></p>', 0, { text: 'x' }, 'editNotText'],
    ['<p>a<p>b', 0, { text: 'x' }, 'editNotText'],
    ['<p>a</i>b</p>', 0, { text: 'x' }, 'editNotText'],
    ['<p>a</p>', 1, move, 'editNoElement'],
    ['<body><script>a</script>', 6, { text: 'x' }, 'editNoElement'],
    ['<p>a</p>', 0, { move: { x: Number.NaN, y: 0 } }, 'editBadValue'],
    ['<p>a</p>', 0, src, 'editNotImage'],
    ['<picture><img></picture>', 9, src, 'editNotImage'],
    ['<aside data-notes>a', 0, { notes: 'b' }, 'editNotesShape'],
  ])('%s at %i refuses %j', (raw, at, edit, key) => {
    expect(() => applyEdit(raw, at, edit)).toThrow(key)
  })
})

// Empty notes add no element, but they do clear an existing one. In the nested case the first
// outer element takes the text, which overwrites the one inside it. The second outer element is
// removed as a whole, so its inner one needs no splice of its own.
test.each([
  ['<body>a</body>', '', '<body>a</body>'],
  ['<body>a</body>', '<', '<body>a<aside data-notes>&lt;</aside>\n</body>'],
  ['<html><p>a</html>', 'n', '<html><p>a<aside data-notes>n</aside>\n</html>'],
  ['<aside>a</aside><aside data-notes>b</aside>', '', '<aside>a</aside><aside data-notes></aside>'],
  [
    '<aside data-notes><aside data-notes>a</aside></aside>|<aside data-notes><aside data-notes>b</aside></aside>|',
    'n',
    '<aside data-notes>n</aside>||',
  ],
])('the notes of %s become "%s"', (raw, notes, result) => {
  // Notes belong to the page, so the offset 99 is ignored although no element starts there.
  expect(applyEdit(raw, 99, { notes })).toBe(result)
})

test('a batch gives what its edits give one by one from the end of the text', () => {
  const raw = '<div><p style="top:1px">a</p><img srcset="x 2x"><h1>b</h1><img alt=a src=a.png></div>'
  const edits: EditRecord[] = [
    { move: { x: 1, y: 2 } },
    { size: { w: 3, h: 4 } },
    { style: { width: 'auto', top: '2px' } },
    { text: 'one' },
    { text: '<two>' },
    { src: 'b.png' },
  ]
  // Keeps the edits that fit their element: text for the paragraph and the heading, a source for
  // the two images. That makes 21 edits and 441 pairs.
  const possible = sourceElements(raw).flatMap(({ tag, startTag }) =>
    edits
      .filter((edit) => ('src' in edit ? tag === 'img' : !('text' in edit) || /p|h1/.test(tag)))
      .map((edit): DesignEdit => ({ at: startTag.start, edit })),
  )
  for (const first of possible) {
    for (const second of possible) {
      // Repeating `first` at the end checks that the last of several texts counts and that styles
      // are combined in the given order.
      const batch = [first, second, ...possible.slice(4, 5), first]
      const oneByOne = [...batch]
        .sort((a, b) => b.at - a.at)
        .reduce((text, { at, edit }) => applyEdit(text, at, edit), raw)
      expect(applyEdits(raw, batch)).toBe(oneByOne)
    }
  }
})

// "constructor" and "toString" exist on every plain object, so a lookup that also finds inherited
// names would let them through. The other cases cover missing, extra and wrongly typed keys, texts
// one character too long, a style value that carries a second declaration, and picture paths that
// are absolute, remote, too deep, outside the folder or of another file type.
test.each([
  [{}],
  [{ text: 'a', notes: 'b' }],
  [{ constructor: 'a' }],
  [{ text: 'a'.repeat(10_001) }],
  [{ notes: 'a'.repeat(4001) }],
  [{ move: { x: 1 } }],
  [{ move: { x: 1, y: '2' } }],
  [{ size: { w: 1, h: 2, d: 3 } }],
  [{ style: {} }],
  [{ style: { top: '1px', color: '#fff' } }],
  [{ style: { 'font-size': '12pt' } }],
  [{ style: { width: '1px; color: red' } }],
  [{ style: { toString: 'auto' } }],
  [{ src: '../a.png' }],
  [{ src: '/a.png' }],
  [{ src: 'https://example.com/a.png' }],
  [{ src: 'a/b/c/d/e/f.png' }],
  [{ src: 'assets/a.html' }],
])('is no edit: %#', (value) => {
  expect(designEditOf(value)).toBeNull()
})
