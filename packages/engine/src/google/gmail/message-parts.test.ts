/*
 * Checks how the readable text of a Gmail message is found. Small hand-made part trees go through
 * `bodyOf` to show which parts count as the body. Encoded texts pass through `inUtf8` first, and
 * the rest feeds HTML directly to `htmlToText`, including drawings, source layout and very long
 * input.
 */
import { expect, test } from 'vitest'
import { htmlToText } from './html-to-text'
import { inUtf8 } from './in-utf8'
import { bodyOf } from './message-parts'

/**
 * An empty `filename` marks body text. With a name the part counts as a file, and its text is left
 * out of the body.
 */
const part = (mimeType: string, text: string, filename = '') => ({
  mimeType,
  filename,
  body: { data: Buffer.from(text).toString('base64url') },
})

const withParts = (mimeType: string, ...parts: object[]) => ({ mimeType, filename: '', parts })
const [plain, html] = [part('text/plain', '글'), part('text/html', '<p>웹</p>')]

// In a mixed mail, HTML is dropped only right after a plain part that is not blank. So plain and
// then HTML gives one text, while HTML and then `--` keeps both.
test.each([
  ['the plain text', withParts('multipart/alternative', html, plain), '글'],
  [
    'the HTML beside a blank plain part',
    withParts('multipart/mixed', part('text/plain', ' \r\n'), html),
    '웹',
  ],
  ['never a file', withParts('multipart/mixed', part('text/plain', '파일', 'a.txt')), ''],
  [
    'what stands before and after a picture',
    withParts('multipart/mixed', plain, part('image/jpeg', '', 'a.jpg'), part('text/plain', '끝')),
    '글\n끝',
  ],
  [
    'more than the line that a list adds',
    withParts('multipart/mixed', html, part('text/plain', '--')),
    '웹\n--',
  ],
  ['one of two forms without a mark', withParts('multipart/mixed', plain, html), '글'],
  [
    'not that of an attached mail',
    withParts('multipart/mixed', html, { ...withParts('message/rfc822', plain), filename: 'a.eml' }),
    '웹',
  ],
  [
    'that of a mail passed on without a word',
    withParts('multipart/mixed', withParts('message/rfc822', plain)),
    '글',
  ],
])('the body is %s', async (_, mail, text) => expect((await bodyOf(mail)).text).toBe(text))

test.each([
  ['ks_c_5601-1987', 'jGO55iC+yLPn', '똠방 안녕'],
  ['utf-8', 'vsiz5w==', '안녕'],
  ['"ISO-8859-1"', 'Y2Fm6Q==', 'café'],
  ['euc-kr', '7JWI64WV', '안녕'],
  ['ISO-2022-JP', 'GyRCRnxLXDhsGyhCIQ==', '日本語!'],
  ['iso-2022-kr', 'GyQpQw4+SDNnDyEgDjsnDw==', '안녕! 빵'],
  ['UTF-7', 'K3hVaXhWUSE=', '안녕!'],
])('a text in %s is read', async (charset, data, text) => {
  const headers = [{ name: 'Content-Type', value: `text/plain; charset=${charset}` }]
  const payload = { mimeType: 'text/plain', filename: '', headers, body: { data } }
  // The order matters: `bodyOf` reads bytes as UTF-8 without looking at the charset, so `inUtf8`
  // must convert them first.
  const { text: read } = await bodyOf((await inUtf8({ id: 'm', threadId: 't', payload })).payload)
  expect(read).toBe(text)
})

test('HTML loses its tags, scripts and styles', async () => {
  const html =
    '<STYLE>p{}</STYLE><!--[if mso]><xml><o:Zoom>100</o:Zoom></xml><![endif]--><h1>&#51228;&#xBAA9;</h1><p>a&nbsp;&amp;lt;&#39;<br/>b</p><p></p><p></p><script>x()</script>c < d'
  // Entities are decoded once, so `&amp;lt;` ends as `&lt;` and not as `<`. The three paragraph
  // ends after "b" give three line breaks, which shrink to two.
  expect(await htmlToText(html)).toBe("제목\na &lt;'\nb\n\nc < d")
})

test('a long text stays whole', async () => {
  // The first letter takes one UTF-16 unit and each croissant two, 80,001 in all. The cut after
  // 65,536 units therefore falls inside a croissant, whose halves must join again across two
  // writes.
  const text = `빵${'🥐'.repeat(40_000)}`
  expect(await htmlToText(text)).toBe(text)
})

test('signs that begin no tag are text', async () =>
  expect(await htmlToText('<p>재고 < 10개이면 > 바로 주문</p>')).toBe('재고 < 10개이면 > 바로 주문'))

// Read by the rules for HTML, `<title/>` would stay open and swallow the text behind the drawing.
test.each([
  ['a title that ends itself', '가<svg><title/><path/></svg>나'],
  ['a title and a style', '가<svg><style>a{}</style><title>그림</title></svg>나'],
  ['a title in which a tag stands', '가<svg><title>그림<b/></title></svg>나'],
  ['no end', '가<svg><path><div><style>p > a{}</style>나</div>'],
])('a drawing with %s hides no text behind it', async (_, html) => {
  // The `div` in the last case adds line breaks, which are removed so that all cases share one
  // result.
  expect((await htmlToText(html)).replaceAll('\n', '')).toBe('가나')
})

test('the layout of HTML source is no text, and the cells of a table stay apart', async () => {
  const html = `<html>
  <head><title>주문</title></head>
  <body>안녕하세요<div style="color:
      red">보내 주신
      주문이에요.</div>
    <table>
      <tr>
        <td> </td>
      </tr>
      <tr><td>식빵</td><td>3</td><td>12,000원</td></tr>
    </table>
    <blockquote>&zwnj;&nbsp;&ldquo;맛있어요&rdquo; &middot; &none;</blockquote>
    <hr> 감사합니다
    <br clear="all">
    <pre>첫째 줄
둘째 줄</pre>
  </body>`
  // The row with only a blank cell leaves a single empty line. `&none;` is no known entity and
  // stays as written, and only `pre` keeps its line break.
  expect(await htmlToText(html)).toBe(
    '안녕하세요\n보내 주신 주문이에요.\n\n식빵 3 12,000원\n“맛있어요” · &none;\n감사합니다\n첫째 줄\n둘째 줄',
  )
})

// Quadratic work takes minutes for each of these.
test.each(['<', '<script', '<br ', '<!--', '<b>', '<div>'])(
  'a mail full of "%s" does not hold the engine up',
  async (piece) => expect(await htmlToText(`글${piece.repeat(500_000)}`)).toMatch(/^글/),
)
