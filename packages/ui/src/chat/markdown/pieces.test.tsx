/*
 * Checks that a text cut into pieces reads the same as the whole text, and that no piece draws too
 * many elements at once. The first tests compare the drawn HTML or the source of the pieces with
 * the uncut text. Later ones feed `piecesOf` long, repetitive Markdown and look at which kind of
 * piece comes back. The last one draws footnotes apart from their text and expects the HTML of a
 * single rendering.
 */
import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import Markdown from 'react-markdown'
import { expect, test } from 'vitest'
import { blocksOf } from './blocks'
import { ChatMarkdown } from './chat-markdown'
import { withDefinitions } from './definitions'
import type { LongList } from './long-list'
import type { LongTable } from './long-table'
import { referencesTo, removeReferenceLine, splitFootnotes, withNoteStubs } from './notes'
import { type LongCode, piecesOf } from './pieces'
import { MARKDOWN_SYNTAX } from './syntax'

/**
 * The outer `div` and the line breaks between elements are removed, so that pieces drawn one by
 * one can be joined and compared with the whole text.
 */
const draw = (text: string) =>
  renderToStaticMarkup(<ChatMarkdown text={text} />).replace(/^<div[^>]*>|<\/div>$|(?<=[>;])\n(?=[<&])/g, '')

// The number guards against cuts inside a construct. In the case with the indented fence, four
// spaces keep the inner fence from closing the code, so the blank line after it must not start a
// new block.
test.each<[markdown: string, pieces: number]>([
  ['# 제목\n\n하나\n둘\n\n> 셋\n\n|a|\n|-|', 4],
  ['|a|b|\n|-|\n|c|\n|d|', 1],
  ['|a|\n|-|\n|b|\n|c|\n이어짐', 1],
  ['- 목록\n|a|\n|-|\n|b|\n|c|', 1],
  ['|a|\n|-|\n|[b]|\n|c|\n\n[b]: https://example.com', 2],
  ['하나\r\n\r\n둘', 2],
  ['1. 하나\n\n2. 둘\n\n   더\n\n끝', 2],
  ['````md\n```\n\n안\n```\n\n안\n````\n\n끝', 2],
  ['```\n    ```\n\n안\n```\n\n끝', 2],
  ['- ```sh\n  a\n\n  b\n  ```\n\n```\n\n안\n```', 2],
  ['- ```sh\n  a\n\n```\n\n안\n```', 1],
  ['[글][a]\n\n[a]: https://example.com', 2],
  ['[글][a]\n\n[a]:\nhttps://example.com', 2],
  ['<details>\n\n글\n\n</details>', 3],
  ['<div>\n```\n\n글\n```', 1],
  ['<!--\n\n**안**\n\n-->', 1],
])('%j reads the same in its %i blocks', (markdown, count) => {
  const { blocks, definitions } = blocksOf(markdown)
  expect(blocks).toHaveLength(count)
  // Each slice runs to the start of the next block, and the last one to the end of the text, so
  // nothing between two blocks is lost.
  const pieces = blocks.map(({ start }, at) => markdown.slice(start, blocks[at + 1]?.start))
  expect(pieces.map((piece) => draw(withDefinitions(piece, definitions))).join('')).toBe(draw(markdown))
})

test('a text whose notes cannot stand apart stays whole, or has them as they are written', () => {
  const text = '각주[^1]\n\n[^1]: 풀이\n\n'
  expect(piecesOf(text, 1).pieces).toEqual([text])
  // `replace` changes only the first match, but it runs before `repeat`, so the note in each copy
  // gets its backslash and is expected as plain text.
  expect(piecesOf(text.repeat(300)).pieces.join('')).toBe(text.replace('\n[', '\n\\[').repeat(300))
})

test('long tables, lists and code are cut between their lines', () => {
  const lines = (line: string) => Array.from({ length: 500 }, (_, n) => `${line}${n}`)
  const bullets = lines('- a')
  const numbers = lines('').map((n) => `${n}. a\n   - b\n`)
  // The escaped bar makes `a\|b` a single cell, which agrees with the one column of dashes. The
  // bullets and the numbers follow each other directly: the change of marker alone must end the
  // first list.
  const text = [
    '앞\n\n## 표\n|a\\|b|\n|:-|',
    ...lines('|').map((row) => `${row}|`),
    '\n끝',
    ...bullets,
    ...numbers,
  ]
  const { pieces } = piecesOf(`${text.join('\n')}\n~~~JS x\n${lines('').join('\n')}\n~~~\n`)
  const [before, heading, table, end, list, numbered, code] = pieces as [
    string,
    string,
    LongTable,
    string,
    LongList,
    LongList,
    LongCode,
  ]
  expect([before, heading, end.trim()]).toEqual(['앞\n\n', '## 표\n', '끝'])
  expect(table.head).toBe('|a\\|b|\n|:-|\n')
  expect(table.rows.join('')).toBe(`${lines('|').join('|\n')}|\n`)
  expect(list.runs.map(({ items }) => items).join('')).toBe(`${bullets.join('\n')}\n`)
  // The numbers rise from 0, so `from` has to equal the number written at the start of each run.
  expect(numbered.runs.map(({ from, items }) => items.startsWith(`${from}. a`))).not.toContain(false)
  expect(code).toEqual({ lang: 'JS', code: lines('').join('\n') })
  expect(pieces).toHaveLength(7)
})

test('a long table with Windows line ends is cut too', () => {
  const text = `|a|\r\n|-|\r\n${'|b|\r\n'.repeat(500)}`
  const [table, end] = piecesOf(`${text}\r\n끝`).pieces as [LongTable, string]
  expect([table.head + table.rows.join(''), end]).toEqual([text, '끝'])
})

// The first item drawn has a number of at least two digits, so the markup begins with a later run,
// and `value` keeps its place in the count.
test('a run of items counts on, and its list is drawn around all runs', () => {
  const html = draw(Array.from({ length: 900 }, (_, n) => `${n + 1}. a`).join('\n'))
  expect(html).toMatch(/^<ol><li value="\d\d+">a<\/li>/)
  expect(html).toMatch(/<li>a<\/li><\/ol>$/)
})

/**
 * Cuts to the exact length, so the last repetition may be incomplete: "1. a" with its blank line
 * has 6 characters, and the 3334th copy ends after "1.".
 */
const fill = (text: string, length = 20_000) => text.repeat(Math.ceil(length / text.length)).slice(0, length)
/**
 * `columns` counts the cells of the header, whatever the rows hold. With 400 columns and rows of a
 * single bar, 9000 rows lack 399 cells each, far above `MAX_MISSING_CELLS`.
 */
const table = (columns: number, row: string) =>
  `${fill('|a', 2 * columns)}|\n${fill('|-', 2 * columns)}|\n${fill(row, 18_000)}`

/** With more elements the page would be blocked for too long. */
const MAX_ELEMENTS = 1300

// `isWritten` tells whether some piece is expected to have the key `written` instead of being cut
// further. The item full of emphasis cannot be cut, and `lineSize` puts it at about 12,000, ten
// times `MAX_UNCUT_SIZE`. Fifteen levels of nesting stay just below the sixteen of `TOO_DEEP`.
test.each<[name: string, text: string, isWritten: boolean]>([
  ['short rows below a wide header', table(400, '|\n'), true],
  ['the same without outer bars', table(400, 'a\n').replaceAll(/^\||\|$/gm, ''), true],
  ['the same in a quote', table(400, '|\n').replace(/^/gm, '> '), true],
  ['more columns than anybody reads', table(501, '|\n'), true],
  ['many full rows', table(2, '|a|b|\n'), false],
  ['short paragraphs', fill('a\n\n'), false],
  ['short items', fill('- a\n'), false],
  ['short numbered items with gaps', fill('1. a\n\n'), false],
  ['empty items', fill('-\n'), true],
  ['items within items', fill(`${'- '.repeat(15)}a\n`), false],
  ['deep quotes', fill('>'), true],
  ['quotes within quotes', fill(`${'>'.repeat(15)}a\n`), true],
  ['an item full of emphasis', `${fill('- a\n', 4000)}- ${fill('*a* ')}`, true],
  ['a cell full of emphasis', `|a|\n|-|\n${fill('|b|\n', 4000)}|${fill('*a* ')}|`, true],
  ['rows without outer bars', `a|b\n-|-\n${fill('c|d\n')}`, false],
  ['headings', fill('# a\n\n'), false],
  ['lines of one paragraph', fill('a\n'), true],
  ['emphasis', fill('*a* '), true],
  ['emphasis that never ends', fill('*a **a '), true],
  ['brackets', fill('['), true],
  ['pictures within pictures', fill('![', 10_000) + fill('](a)', 10_000), true],
  ['links to one definition', `[a]: b\n\n${fill('[a]')}`, true],
  ['references to one note', `${fill('[^a]')}\n\n[^a]: b`, true],
  ['joined letters', fill('\u0628', 10_000), true],
  ['dates', fill('1. 1. 1. 1. 1. 1. a\n'), true],
  ['lines of code', `\`\`\`\n${fill('a\n')}`, false],
])('%s draw little at a time', (_, text, isWritten) => {
  const { pieces } = piecesOf(text)
  expect(pieces.some((piece) => typeof piece === 'object' && 'written' in piece)).toBe(isWritten)
  for (const piece of pieces) {
    // Rows are drawn below their head, since without it they would not be parsed as a table. Long
    // code has no parts here and is drawn as an empty text. Most elements have two tags, so half
    // the number of "<" approximates their count.
    const parts =
      typeof piece === 'string'
        ? [piece]
        : 'head' in piece
          ? piece.rows.map((rows) => piece.head + rows)
          : 'runs' in piece
            ? piece.runs.map(({ items }) => items)
            : []
    // Only the first and the last, since rendering all of them takes long.
    for (const part of new Set([parts[0], parts.at(-1)]))
      expect(draw(part ?? '').split('<').length / 2).toBeLessThan(MAX_ELEMENTS)
  }
})

test('notes with thousands of references are not drawn in one go', () => {
  // 20,000 characters hold 5000 references, and `MAX_REFERENCES` is 600.
  expect(splitFootnotes(`${fill('[^a]')}\n\n[^a]: b`)).toBeNull()
})

test('a picture in the text counts as one element', () => {
  // Counted as letters, the data alone would come to 10,000 elements.
  const text = `앞 ![](data:image/png;base64,${fill('iVBORw0K', 100_000)}=) 뒤`
  expect(piecesOf(text).pieces).toEqual([text])
})

test('a rule of many signs is no deep list', () => {
  expect(draw(`${'- '.repeat(40)}\n\na`)).toBe('<hr/><p>a</p>')
})

test('only a few of the accents on one letter are drawn', () => {
  expect(draw(fill('\u0301')).length).toBeLessThan(50)
  expect(draw('각\u0301')).toBe('<p>각\u0301</p>')
})

test('a text reads the same with its notes drawn apart', () => {
  const chapters = Array.from({ length: 9 }, (_, n) => `## ${n}장\n\n글[^${(n % 4) + 1}] 끝[^없음]\n\n`).join(
    '',
  )
  // Note 1 is used in chapters 0, 4 and 8, so its last reference becomes "[^1.3]". The notes are
  // written out of order, "[^없음]" has no note and note 5 has no reference, and all of this must
  // come out as in the whole text.
  const text = `${chapters}[^2]: 둘 **굵게**\n[^1]: https://example.com\n\n[^3]: 셋\n[^4]: 넷\n[^5]: 없는 말\n`
  const plugins = { remarkPlugins: MARKDOWN_SYNTAX }
  // The prefix must be the one given to `referencesTo`, or the links between references and notes
  // would differ.
  const usual = { clobberPrefix: 'a-' }
  const parts = splitFootnotes(text)
  const apart = (
    <>
      {piecesOf(parts?.body ?? '', 1).pieces.map((piece) => (
        <Markdown key={String(piece)} {...plugins} remarkRehypeOptions={referencesTo('a-')}>
          {withNoteStubs(String(piece))}
        </Markdown>
      ))}
      <Markdown {...plugins} remarkRehypeOptions={usual} rehypePlugins={[removeReferenceLine]}>
        {parts?.notes}
      </Markdown>
    </>
  )
  const whole = (
    <Markdown {...plugins} remarkRehypeOptions={usual}>
      {text}
    </Markdown>
  )
  const html = (node: ReactNode) => renderToStaticMarkup(node).replaceAll('\n', '')
  expect(html(apart)).toBe(html(whole))
  // A single backtick in front is enough for null, because the references might then be part of
  // code.
  expect(splitFootnotes(`\`${text}`)).toBeNull()
})
